import { machineNoun } from '../../island/platform-wording.ts'
import { JARN_KEYTERMS } from '../keyterms.ts'
import { boundKeyterms, VOCABULARY_MAX } from '../vocabulary-term.ts'

/** A longer prompt makes the transcription invent its terms in silence. */
const PROMPT_TERMS = 8

/** The user's own terms come first, in their spelling. */
export const realtimeTranscriptionKeywords = (vocabulary: readonly string[]): string[] =>
  boundKeyterms([...vocabulary.slice(0, VOCABULARY_MAX), ...JARN_KEYTERMS], {
    max: VOCABULARY_MAX + JARN_KEYTERMS.length,
  })

export function realtimeTranscriptionPrompt(vocabulary: readonly string[], platform: string): string {
  const lead = `A person talking to their ${machineNoun(platform)} assistant Jarn about their work`
  const base = new Set(JARN_KEYTERMS.map((term) => term.toLowerCase()))
  const terms = vocabulary.filter((term) => !base.has(term.toLowerCase())).slice(0, PROMPT_TERMS)
  if (terms.length === 0) return `${lead} on the computer.`
  return `${lead}, including ${new Intl.ListFormat('en').format(terms)}.`
}
