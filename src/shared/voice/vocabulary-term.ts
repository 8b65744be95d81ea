import { looksSecret } from '../memory/looks-secret.ts'
import { oneLine } from '../util/one-line.ts'

/** As many terms as the main process forwards with a recording. */
export const VOCABULARY_MAX = 50
const VOCABULARY_TERM_MAX_CHARS = 40
const TERM_MAX_WORDS = 5

/** Terms are sent to an outside service, so addresses, paths, long numbers and secrets are refused. */
const isSafeVocabularyTerm = (term: string) =>
  !/@|:\/\/|^[~/]|\d{5}|[A-Za-z0-9]{25}/.test(term) && !looksSecret(term)

/** Returns an empty text for a value that cannot be a term. */
export function cleanVocabularyTerm(raw: unknown, maxChars = VOCABULARY_TERM_MAX_CHARS): string {
  const term = typeof raw === 'string' ? oneLine(raw) : ''
  const fits = term.length >= 2 && term.length <= maxChars && term.split(' ').length <= TERM_MAX_WORDS
  const isPlain = /^[ -~]+$/.test(term) && !/[<>{}[\]\\]/.test(term) && /[A-Za-z]/.test(term)
  return fits && isPlain && isSafeVocabularyTerm(term) ? term : ''
}

/** Returns the first `max` distinct clean terms. */
export function boundKeyterms(
  terms: readonly unknown[],
  { max = VOCABULARY_MAX, maxChars = VOCABULARY_TERM_MAX_CHARS } = {},
): string[] {
  const kept = new Map<string, string>()
  for (const raw of terms) {
    if (kept.size >= max) break
    const term = cleanVocabularyTerm(raw, maxChars)
    if (term && !kept.has(term.toLowerCase())) kept.set(term.toLowerCase(), term)
  }
  return [...kept.values()]
}
