import type { MicChoice } from './choice/rules.ts'
import { type MicrophoneDeps, openMicrophone, stopTracks } from './open-microphone.ts'
import { SAMPLE_RATE } from './pcm.ts'

/** 32 ms. A multiple of the audio thread's 128 samples. */
const PROC_SIZE = 768

/** Runs on the audio thread, so that a busy page delays audio instead of losing it. */
const WORKLET_SOURCE = `
registerProcessor('pcm-tap', class extends AudioWorkletProcessor {
  samples = new Float32Array(${PROC_SIZE})
  filled = 0
  process([[channel]]) {
    if (!channel) return true
    this.samples.set(channel, this.filled)
    this.filled = (this.filled + channel.length) % this.samples.length
    if (this.filled === 0) this.port.postMessage(this.samples)
    return true
  }
})`

/**
 * Delivers the microphone's samples at `SAMPLE_RATE` until `signal` is aborted, which also closes the device.
 * Resolves with the chosen input once it is open.
 */
export type OpenPcmTap = (
  onSamples: (samples: Float32Array) => void,
  signal: AbortSignal,
  onUnplugged?: () => void,
) => Promise<MicChoice>

export function createPcmTap(deps: MicrophoneDeps): OpenPcmTap {
  return async (onSamples, signal, onUnplugged) => {
    // The context and its worklet get ready while the device opens.
    const context = new AudioContext({ sampleRate: SAMPLE_RATE })
    const workletUrl = URL.createObjectURL(new Blob([WORKLET_SOURCE], { type: 'text/javascript' }))
    const worklet = context.audioWorklet.addModule(workletUrl)
    void Promise.allSettled([worklet]).then(() => URL.revokeObjectURL(workletUrl))
    let stream: MediaStream | undefined
    const close = () => {
      if (stream) stopTracks(stream)
      context.close().catch(() => {})
    }
    signal.addEventListener('abort', close)

    try {
      const settings = { channelCount: 1, sampleRate: SAMPLE_RATE }
      const opened = await openMicrophone(deps, { settings, signal })
      stream = opened.stream
      stream.getAudioTracks()[0]?.addEventListener('ended', () => onUnplugged?.(), { signal })
      await worklet
      signal.throwIfAborted()
      const node = new AudioWorkletNode(context, 'pcm-tap', { channelCount: 1, channelCountMode: 'explicit' })
      node.port.onmessage = ({ data }: MessageEvent<Float32Array>) => {
        if (!signal.aborted) onSamples(data)
      }
      // The node writes no output, so nothing is played; it runs only while it is connected.
      context.createMediaStreamSource(stream).connect(node).connect(context.destination)
      return opened.choice
    } catch (error) {
      if (stream && !signal.aborted)
        console.warn('[jarn-realtime] ptt-prebuffer graph failed — pre-live audio not buffered', error)
      close()
      throw error
    }
  }
}
