import { settledWithin } from '../../../../shared/util/settled-within.ts'
import { interactionFallback } from '../../trace/interaction-clock.ts'
import type { MicrophoneDeps } from '../open-microphone.ts'
import { floatInputRms, prebufferToRecording, type Recording, SAMPLE_RATE, toBase64Pcm16 } from '../pcm.ts'
import type { OpenPcmTap } from '../pcm-tap.ts'
import { startMic } from '../recording.ts'
import { connectScribe, type ScribeDeps } from './scribe.ts'

const CONNECT_WAIT_MS = 4000
const FINAL_TEXT_WAIT_MS = 3000

export interface StreamingCapture {
  /** Resolves to the final transcript. */
  stop(): Promise<string>
  cancel(): void
}

export interface StreamingOptions {
  /** Receives the whole transcript so far, partial or committed. A batch capture has none before its end. */
  onText(text: string): void
  onLevel(rms: number): void
}

export interface StreamingMicDeps extends ScribeDeps, MicrophoneDeps {
  openTap: OpenPcmTap
  transcribe(recording: Recording | null): Promise<string>
}

/** Resolves to null when the service cannot be reached. */
async function startScribeStream(
  deps: StreamingMicDeps,
  { onText, onLevel }: StreamingOptions,
): Promise<StreamingCapture | null> {
  const mic = new AbortController()
  const finalText = Promise.withResolvers<string | null>()
  const chunks: string[] = []
  const stream = await connectScribe(
    deps,
    ({ AudioFormat }) => ({ audioFormat: AudioFormat.PCM_24000, sampleRate: SAMPLE_RATE }),
    {
      onText(text, committed) {
        onText(text)
        if (committed && mic.signal.aborted) finalText.resolve(text)
      },
      onLost: () => finalText.resolve(null),
    },
  )
  if (!stream) return null

  function closeMic(): void {
    mic.abort()
    onLevel(0)
  }
  try {
    if (!(await settledWithin(stream.opened, CONNECT_WAIT_MS, false)))
      throw new Error('the connection did not open')
    await deps.openTap((samples) => {
      const b64 = toBase64Pcm16(samples)
      chunks.push(b64)
      stream.send(b64)
      onLevel(floatInputRms(samples))
    }, mic.signal)
  } catch (error) {
    stream.close()
    throw error
  }

  return {
    async stop() {
      closeMic()
      stream.commit()
      const text = await settledWithin(finalText.promise, FINAL_TEXT_WAIT_MS, null)
      stream.close()
      if (text !== null) return text
      // The running text of a broken stream may lack the end of what was said.
      interactionFallback('asr-batch')
      return deps.transcribe(prebufferToRecording({ chunks }))
    },
    cancel() {
      closeMic()
      stream.close()
    },
  }
}

/** Streams to the speech service, or else records and transcribes in one piece. Rejects when no microphone opens. */
export async function startStreamingMic(
  deps: StreamingMicDeps,
  options: StreamingOptions,
): Promise<StreamingCapture> {
  try {
    const capture = await startScribeStream(deps, options)
    if (capture) return capture
  } catch (error) {
    console.warn('[jarn-voice] streaming STT failed, falling back to batch', error)
  }
  interactionFallback('asr-batch')
  const recording = await startMic(deps, { onLevel: options.onLevel })
  return { stop: async () => deps.transcribe(await recording.stop()), cancel: recording.cancel }
}
