/*
 * Replaces the peer connection, its data channel and the HTTP reply, so that a transport can run
 * without a network. The fetch answers with status 201, and setting the remote description then
 * connects the peer and opens the channel. Messages that the line sends collect in sent, and
 * receive delivers events the other way as JSON text.
 */
import { vi } from 'vitest'
import type { ClientEvent } from '../../../../shared/voice/realtime/client-events.ts'
import type { ServerEvent } from '../../../../shared/voice/realtime/server-events.ts'
import type { TransportServices } from './transport.ts'

class FakeDataChannel extends EventTarget {
  readyState = 'connecting'
  readonly sent: ClientEvent[] = []

  send(message: string): void {
    this.sent.push(JSON.parse(message))
  }

  close(): void {
    this.readyState = 'closed'
    this.dispatchEvent(new Event('close'))
  }
}

class FakePeer extends EventTarget {
  connectionState: RTCPeerConnectionState = 'new'
  /** False leaves the data channel unopened after the answer. */
  opens = true
  readonly dataChannel = new FakeDataChannel()
  readonly sender = { replaceTrack: vi.fn(async () => {}) }

  addTransceiver = () => ({ sender: this.sender })
  createDataChannel = () => this.dataChannel
  /**
   * Holds an Opus line, so that the offer gives the SDP rewrite something to work on.
   */
  createOffer = async () => ({ sdp: 'v=0\r\na=rtpmap:111 opus/48000/2\r\n' })
  setLocalDescription = async () => {}

  async setRemoteDescription(): Promise<void> {
    if (!this.opens) return
    this.becomes('connected')
    // Changed before the event fires, because a listener of "open" may send at once and
    // EventChannel checks this state first.
    this.dataChannel.readyState = 'open'
    this.dataChannel.dispatchEvent(new Event('open'))
  }

  becomes(state: RTCPeerConnectionState): void {
    this.connectionState = state
    this.dispatchEvent(new Event('connectionstatechange'))
  }

  /**
   * Fires no event, as a browser's peer connection also stays silent when its own side closes it.
   * Use becomes to test a state change.
   */
  close(): void {
    this.connectionState = 'closed'
  }
}

/** The voice service as one line's transport sees it. It accepts the offer, and sends only what the test gives it. */
export function fakeVoiceService() {
  const peer = new FakePeer()
  const fetch = vi.fn<TransportServices['fetch']>(async () => new Response('answer', { status: 201 }))
  return {
    peer,
    sent: peer.dataChannel.sent,
    services: {
      callsUrl: 'https://voice.test/calls',
      createPeerConnection: () => peer as unknown as RTCPeerConnection,
      fetch,
    },
    receive(...events: ServerEvent[]): void {
      for (const event of events)
        peer.dataChannel.dispatchEvent(new MessageEvent('message', { data: JSON.stringify(event) }))
    },
  }
}
