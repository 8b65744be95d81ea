/*
 * Turns stored memory rows into the corrections that may be applied to transcripts. A row passes
 * only if it is a current vocab row with a usable heard phrase and a term that survives cleaning.
 * The rest are dropped silently, so one bad row does not stop the others.
 */
import type { MemoryItem, VocabPair } from '../../../../shared/memory/item.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { wholeWords } from '../../../../shared/util/phrase-pattern.ts'
import { cleanVocabularyTerm, VOCABULARY_MAX } from '../../../../shared/voice/vocabulary-term.ts'
import { firstOfEach } from '../words.ts'

/**
 * At least three characters, the first a letter or digit. Slashes, commas and letters outside A to
 * Z do not match.
 */
export const HEARD_PHRASE_RE = /^[A-Za-z\d][A-Za-z\d '._-]{2,}$/

export type MemoryRow = Pick<MemoryItem, 'text'> &
  Partial<Pick<MemoryItem, 'kind' | 'validTo' | 'createdAt' | 'entities' | keyof VocabPair>>

function learnedCorrectionOf(row: MemoryRow): VocabPair | null {
  if (row.kind !== 'vocab' || row.validTo !== undefined) return null
  const heard = oneLine(row.heard ?? '')
  const meant = cleanVocabularyTerm(row.meant)
  // A term that contains the heard phrase would grow each time the correction is applied.
  if (!HEARD_PHRASE_RE.test(heard) || !meant || wholeWords(heard).test(meant)) return null
  return { heard, meant, ...(row.scope && { scope: row.scope }) }
}

/** The newest correction of each heard phrase, newest first. */
export function readLearnedVocabulary(rows: readonly MemoryRow[]): VocabPair[] {
  // Sorting comes before firstOfEach, so the newest row for a phrase wins. A row without a date
  // counts as 0 and goes last. toSorted leaves the caller's rows as they are.
  const newestFirst = rows.toSorted((a, b) => (b.createdAt ?? 0) - (a.createdAt ?? 0))
  const corrections = newestFirst.flatMap((row) => learnedCorrectionOf(row) ?? [])
  return firstOfEach(corrections, ({ heard }) => heard).slice(0, VOCABULARY_MAX)
}
