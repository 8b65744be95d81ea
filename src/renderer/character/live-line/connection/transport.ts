import { DropWatch } from './drop-watch.ts'
import type { EventChannel } from './event-channel.ts'
import { sdpFailure } from './failures.ts'
import { preferHighQualityOpusSdp } from './opus-sdp.ts'

/** The name that the service expects of the data channel. */
const EVENTS_CHANNEL = 'oai-events'

export interface TransportServices {
  /** The address to which the offer is posted. */
  callsUrl: string
  createPeerConnection(): RTCPeerConnection
  fetch(url: string, init: RequestInit): Promise<Response>
}

interface TransportListeners {
  onRemoteStream(stream: MediaStream): void
  onMessage(message: string): void
  onDropped(state: string): void
}

/** The peer connection of one line. After `close` it calls no listener. */
export class Transport {
  readonly #services: TransportServices
  readonly #channel: EventChannel
  readonly #listeners: TransportListeners
  readonly #dropWatch: DropWatch
  readonly #closing = new AbortController()
  #peer: RTCPeerConnection | undefined
  #dataChannel: RTCDataChannel | undefined

  constructor(services: TransportServices, channel: EventChannel, listeners: TransportListeners) {
    this.#services = services
    this.#channel = channel
    this.#listeners = listeners
    this.#dropWatch = new DropWatch(listeners.onDropped)
  }

  get inDropGrace(): boolean {
    return this.#dropWatch.inGrace
  }

  /** Without a track the sender sends nothing until one is swapped in. */
  create(track: MediaStreamTrack | null, onOpen: () => void) {
    const { signal } = this.#closing
    const { onRemoteStream, onMessage, onDropped } = this.#listeners
    const peer = this.#services.createPeerConnection()
    this.#peer = peer
    const { sender } = peer.addTransceiver(track ?? 'audio', { direction: 'sendrecv' })
    peer.addEventListener(
      'track',
      (event) => onRemoteStream(event.streams[0] ?? new MediaStream([event.track])),
      { signal },
    )
    peer.addEventListener('connectionstatechange', () => this.#dropWatch.stateChanged(peer.connectionState), {
      signal,
    })

    const dataChannel = peer.createDataChannel(EVENTS_CHANNEL)
    this.#dataChannel = dataChannel
    this.#channel.attach(dataChannel)
    dataChannel.addEventListener('open', onOpen, { signal, once: true })
    dataChannel.addEventListener('message', ({ data }) => onMessage(String(data)), { signal })
    // When the service ends a session, the connection's state can stay "connected" for several seconds.
    dataChannel.addEventListener('close', () => onDropped('closed'), { signal })
    return { peer, sender }
  }

  /** Posts the offer and resolves to the answer. */
  async exchange(offer: string, secret: string): Promise<string> {
    const reply = await this.#services.fetch(this.#services.callsUrl, {
      method: 'POST',
      headers: { Authorization: `Bearer ${secret}`, 'Content-Type': 'application/sdp' },
      body: offer,
      signal: this.#closing.signal,
    })
    if (!reply.ok) throw await sdpFailure(reply)
    return reply.text()
  }

  close(): void {
    this.#closing.abort()
    this.#dropWatch.cancelGrace()
    this.#channel.attach(undefined)
    this.#dataChannel?.close()
    this.#peer?.close()
  }
}

export async function makeOffer(peer: RTCPeerConnection): Promise<string> {
  const sdp = preferHighQualityOpusSdp((await peer.createOffer()).sdp ?? '')
  await peer.setLocalDescription({ type: 'offer', sdp })
  return sdp
}
