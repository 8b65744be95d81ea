import { settledWithin } from '../../../../shared/util/settled-within.ts'
import { interactionFallback } from '../../trace/interaction-clock.ts'
import type { MicrophoneDeps } from '../open-microphone.ts'
import { floatInputRms, prebufferToRecording, type Recording, SAMPLE_RATE, toBase64Pcm16 } from '../pcm.ts'
import type { OpenPcmTap } from '../pcm-tap.ts'
import { connectScribe, type ScribeDeps, type ScribeStream } from './scribe.ts'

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

/**
 * Records from the start, and streams the recording to the speech service once that is connected. Without its text, the
 * recording is transcribed in one piece. Rejects when no microphone opens.
 */
export async function startStreamingMic(
  deps: StreamingMicDeps,
  { onText, onLevel }: StreamingOptions,
): Promise<StreamingCapture> {
  const mic = new AbortController()
  const chunks: string[] = []
  const finalText = Promise.withResolvers<string | null>()
  let stream: ScribeStream | undefined

  async function connect(): Promise<void> {
    const connecting = await connectScribe(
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
    if (!connecting) return
    const isOpen = await settledWithin(connecting.opened, CONNECT_WAIT_MS, false)
    if (mic.signal.aborted) return connecting.close()
    if (!isOpen) {
      connecting.close()
      throw new Error('the connection did not open')
    }
    for (const chunk of chunks) connecting.send(chunk)
    stream = connecting
  }

  await deps.openTap((samples) => {
    const b64 = toBase64Pcm16(samples)
    chunks.push(b64)
    stream?.send(b64)
    onLevel(floatInputRms(samples))
  }, mic.signal)
  connect().catch((error) => console.warn('[jarn-voice] streaming STT failed, falling back to batch', error))

  function closeMic(): void {
    mic.abort()
    onLevel(0)
  }

  return {
    async stop() {
      closeMic()
      stream?.commit()
      const text = stream ? await settledWithin(finalText.promise, FINAL_TEXT_WAIT_MS, null) : null
      stream?.close()
      if (text !== null) return text
      // The running text of a broken stream may lack the end of what was said.
      interactionFallback('asr-batch')
      return deps.transcribe(chunks.length > 0 ? prebufferToRecording({ chunks }) : null)
    },
    cancel() {
      closeMic()
      stream?.close()
    },
  }
}
