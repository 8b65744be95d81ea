import { createRequire } from 'node:module'
import type OpusScript from 'opusscript'
import { type RTCDataChannel, RTCPeerConnection, RTCRtpCodecParameters, RtpHeader, RtpPacket } from 'werift'
import { bytesOf, samplesOf } from '../speech/pcm.ts'
import { FRAME_MS, FRAME_SAMPLES } from './output-buffer.ts'
import { RATE } from './protocol.ts'
import type { VoiceSession } from './session.ts'

const LOOPBACK = '127.0.0.1'
const MAX_MESSAGE_BYTES = 262_144
/** Opus timestamps count at 48 kHz, whatever the sound's rate is. */
const TICKS_PER_FRAME = 48 * FRAME_MS
/** After a longer gap, the whole machine has stood still, and the client would get the missed sound all at once. */
const LONGEST_GAP_MS = 1000

/** Codecs of one loaded opusscript write outside their buffers and corrupt each other, so each gets its own copy. */
function createCodec(): OpusScript {
  const require = createRequire(import.meta.url)
  const path = require.resolve('opusscript')
  delete require.cache[path]
  const Codec: typeof OpusScript = require(path)
  delete require.cache[path]
  return new Codec(RATE, 1, Codec.Application.VOIP)
}

/** Answers a WebRTC offer on the loopback address, and connects the audio and the data channel to a session. */
export async function answerOffer(
  offer: string,
  sessionFor: (send: (message: string) => void) => VoiceSession,
) {
  const connection = new RTCPeerConnection({
    iceServers: [],
    iceLite: true,
    iceUseIpv4: false,
    iceUseIpv6: false,
    iceAdditionalHostAddresses: [LOOPBACK],
    iceInterfaceAddresses: { udp4: LOOPBACK },
    bundlePolicy: 'max-bundle',
    codecs: {
      audio: [new RTCRtpCodecParameters({ mimeType: 'audio/opus', clockRate: 48_000, channels: 2 })],
    },
    maxMessageSize: MAX_MESSAGE_BYTES,
  })
  const { sender, onTrack } = connection.addTransceiver('audio', { direction: 'sendrecv' })
  const codec = createCodec()
  let channel: RTCDataChannel | undefined
  let clock: NodeJS.Timeout | undefined
  let isClosed = false
  const isOpen = () => !isClosed && channel?.readyState === 'open'
  const session = sessionFor((message) => isOpen() && channel?.send(message))

  /** Sends a frame for each 20 ms that have passed, so that a late timer does not slow the voice. */
  function startClock(): void {
    let startedAt = performance.now()
    let lastAt = startedAt
    let frames = 0
    let packets = 0
    clock = setInterval(() => {
      const now = performance.now()
      if (session.isPlaying() && now - lastAt > LONGEST_GAP_MS) startedAt += now - lastAt
      lastAt = now
      const due = Math.floor((now - startedAt) / FRAME_MS)
      // Late silence is left out: it would only make the client's jitter buffer grow.
      if (!session.isPlaying()) frames = Math.max(frames, due)
      for (; frames <= due; frames++) {
        const header = new RtpHeader({
          sequenceNumber: packets++ % 2 ** 16,
          timestamp: frames * TICKS_PER_FRAME,
        })
        const payload = codec.encode(bytesOf(session.nextFrame()), FRAME_SAMPLES)
        sender.sendRtp(new RtpPacket(header, payload)).catch(close)
      }
    }, FRAME_MS / 2)
  }

  async function close(): Promise<void> {
    if (isClosed) return
    isClosed = true
    clearInterval(clock)
    await connection.close()
  }

  onTrack.subscribe((track) =>
    track.onReceiveRtp.subscribe(({ payload }) => {
      if (isOpen() && payload.length > 0) session.hear(samplesOf(codec.decode(payload)))
    }),
  )
  connection.onDataChannel.subscribe((opened) => {
    channel = opened
    opened.onMessage.subscribe((message) => void (isClosed || session.receive(String(message))))
    opened.stateChanged.subscribe((state) => {
      if (state === 'open') {
        session.open()
        startClock()
      } else if (state === 'closed') void close()
    })
  })
  connection.connectionStateChange.subscribe((state) => {
    if (state === 'failed' || state === 'closed') void close()
  })

  try {
    // The client's candidates are mDNS names, which would be looked up on the network. Its checks reveal its address.
    await connection.setRemoteDescription({ type: 'offer', sdp: offer.replace(/^a=candidate:.*\r?\n/gm, '') })
    await connection.setLocalDescription(await connection.createAnswer())
  } catch (error) {
    await close()
    throw error
  }
  return { answer: connection.localDescription!.sdp, session, isOpen, close }
}
