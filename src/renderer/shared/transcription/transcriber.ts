import { looksLikeSecret } from '../../../shared/safety/secret-shape.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import type { Recording } from '../microphone/pcm.ts'
import { interactionBytes, interactionFallback, interactionMark } from '../trace/interaction-clock.ts'
import type { SttResult } from './attempts.ts'
import { createSttClient, type SttEdge } from './stt-client.ts'

/** How recognisers write sounds that are not speech: "[BLANK_AUDIO]", "(coughs)". */
const SOUND_TAG_RE =
  /(?<!\S)[[(*](?:[a-z]+[ _]){0,2}(?:audio|noises?|music|silence|static|laugh(?:s|ter|ing)|cough(?:s|ing)?|sighs?|throat|typing|clicking|inaudible|applause)(?: playing)?[\])*][.,]?/gi

/** The speech service failed. The message is for the user. */
export class TranscriptionFailed extends Error {}

type Language = Pick<SttResult, 'language' | 'languageProbability'>

export interface TranscriptMending {
  /** Settles within a short time, also when the refresh has not finished. */
  refreshTranscriptContext(): Promise<void>
  /** The terms to send with a recording. */
  holdVocabulary(): Promise<string[]>
  correctTranscript(text: string): string
  applyTranscriptGrounding(text: string, language: Language): { text: string }
}

function stripSttArtifacts(raw: string): string {
  const text = oneLine(raw.replace(SOUND_TAG_RE, ' '))
  return /[\p{L}\p{N}]/u.test(text) ? text : ''
}

/** Turns recordings into text. A page has one. */
export function createTranscriber(edge: SttEdge, vocabulary: TranscriptMending) {
  const { callStt, warmSttEdge } = createSttClient(edge)

  function mend({ text: raw, language, languageProbability }: SttResult): string {
    const text = stripSttArtifacts(raw)
    // Mending logs its changes and could hide the shape by which the caller refuses a secret.
    if (!text || looksLikeSecret(text)) return text
    const corrected = vocabulary.correctTranscript(text)
    return vocabulary.applyTranscriptGrounding(corrected, { language, languageProbability }).text
  }

  async function transcribeRecording(recording: Recording): Promise<string> {
    interactionMark('asrCommit')
    interactionBytes('audio', recording.size)
    const refreshed = vocabulary.refreshTranscriptContext()
    const [bytes, terms] = await Promise.all([
      recording.arrayBuffer(),
      vocabulary.holdVocabulary().catch(() => []),
    ])
    const mime = recording.type || 'audio/webm'
    const result = await callStt({ audio: new Uint8Array(bytes), mime, vocabulary: terms })
    if (result.failure) throw new TranscriptionFailed(result.failure)
    await refreshed
    const text = mend(result)
    if (text) interactionMark('asrFinal')
    else interactionFallback('asr-failed')
    console.log(
      `[jarn-voice] stt result blobSize=${recording.size} mime=${mime} success=${result.success} textLen=${text.length} path=edge`,
    )
    return text
  }

  return {
    warmSttEdge,

    /** Resolves to an empty text when no words came back. Rejects only with `TranscriptionFailed`. */
    async transcribe(recording: Recording | null): Promise<string> {
      if (!recording?.size) {
        console.warn('[jarn-voice] transcribe: empty blob, skipping stt', recording?.size)
        return ''
      }
      return transcribeRecording(recording).catch((error) => {
        interactionFallback('asr-failed')
        console.error('[jarn-voice] transcribe failed', error)
        if (error instanceof TranscriptionFailed) throw error
        return ''
      })
    },
  }
}
