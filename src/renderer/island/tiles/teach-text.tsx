/*
 * Marks the important words of an explanation. The labels of its visuals serve as key terms, and
 * the text is split first at bold and code spans, then at those terms in the pieces between.
 */
import type { ReactNode } from 'react'
import { isPlainObject, textOr } from '../../../shared/util/json.ts'
import { escapeRegExp } from '../../../shared/util/phrase-pattern.ts'
import styles from './tiles.module.css'

const MIN_TERM_LENGTH = 3

/** Returns the labels of the visuals' nodes or items, longest first. */
export function collectKeyTerms(visuals: unknown[]): string[] {
  return visuals
    .filter(isPlainObject)
    .flatMap(({ nodes, items }): unknown[] => [nodes, items].find(Array.isArray) ?? [])
    .map((entry) => (isPlainObject(entry) ? textOr(entry.label, '').trim() : ''))
    .filter((label) => label.length >= MIN_TERM_LENGTH)
    .sort((one, other) => other.length - one.length)
}

/** Highlights bold spans, code spans and whole-word occurrences of the key terms. */
export function renderTeachText(text: string, keyTerms: string[] = []): ReactNode[] {
  // The alternatives are tried in the given order, so "cache line" must precede "cache" to be
  // marked whole.
  const terms = keyTerms.filter(Boolean).map(escapeRegExp).join('|')
  const termPattern = new RegExp(String.raw`(?<![\p{L}\d_])(${terms})(?![\p{L}\d_])`, 'iu')
  const term = (words: string, key: string) => (
    <mark key={key} className={styles.term}>
      {words}
    </mark>
  )
  // Splitting by a pattern with one group puts the matches at the odd places: "a **b** c" gives "a
  // ", "**b**", " c".
  return text.split(/(\*\*[^*\n]+\*\*|`[^`\n]+`)/).flatMap((piece, index): ReactNode[] => {
    if (index % 2 === 1)
      return [term(piece.startsWith('`') ? piece.slice(1, -1) : piece.slice(2, -2), `${index}`)]
    // Without terms the group would be empty and match between letters.
    if (!terms) return [piece]
    return piece.split(termPattern).map((part, at) => (at % 2 === 1 ? term(part, `${index}.${at}`) : part))
  })
}
