import type { VocabPair } from '../../../../shared/memory/item.ts'
import { looksLikeSecret } from '../../../../shared/safety/secret-shape.ts'
import { correctBrandTerms } from './brand.ts'
import { convertSpokenSymbols } from './spoken-symbols.ts'
import { correctWithVocabulary, type VocabularyEntry, vocabEntries } from './vocabulary-match.ts'

const LAUNCH_SLOT_RE =
  /^(\s*(?:(?:can|could|would) you\s+)?(?:please\s+)?(?:open|launch|switch to)\s+)slot(?=(?:\s+please)?[.!?\s]*$)/i

interface CorrectorDeps {
  voiceVocabularySnapshot(): readonly string[]
  learnedCorrectionsSnapshot(): readonly VocabPair[]
  liveProjectNames(): readonly string[]
}

/** Returns `correctTranscript`. It runs for every caption, so the vocabulary's keys are cached. */
export function createCorrector(deps: CorrectorDeps): (transcript: string) => string {
  let cached = { vocabulary: [] as readonly string[], entries: [] as VocabularyEntry[] }

  return (transcript) => {
    // A correction is logged, and could hide the shape by which a secret is refused.
    if (!transcript || looksLikeSecret(transcript)) return transcript
    const vocabulary = deps.voiceVocabularySnapshot()
    if (vocabulary !== cached.vocabulary) cached = { vocabulary, entries: vocabEntries(vocabulary) }
    const branded = correctBrandTerms(transcript.replace(LAUNCH_SLOT_RE, '$1Slack'), deps.liveProjectNames())
    return convertSpokenSymbols(
      correctWithVocabulary(branded, cached.entries, deps.learnedCorrectionsSnapshot()),
    )
  }
}
