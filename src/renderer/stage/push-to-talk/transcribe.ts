import { JARN_KEYTERMS } from '../../../shared/voice/keyterms.ts'
import type { Recording } from '../../shared/microphone/pcm.ts'
import { createTranscriber } from '../../shared/transcription/transcriber.ts'
import { createCorrector } from '../../shared/vocabulary/correction/corrector.ts'

/**
 * A new user has no vocabulary of their own yet, so only Jarn's names are mended. The setup goes on without the words,
 * so a failure gives an empty text.
 */
export function createStageTranscriber({ jarn }: Pick<Window, 'jarn'>) {
  const correctTranscript = createCorrector({
    voiceVocabularySnapshot: () => JARN_KEYTERMS,
    learnedCorrectionsSnapshot: () => [],
    liveProjectNames: () => [],
  })
  const { transcribe } = createTranscriber(jarn.edge, {
    correctTranscript,
    refreshTranscriptContext: async () => {},
    holdVocabulary: async () => JARN_KEYTERMS,
    applyTranscriptGrounding: (text) => ({ text }),
  })
  return { transcribe: (recording: Recording | null) => transcribe(recording).catch(() => '') }
}
