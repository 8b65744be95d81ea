/*
 * Repairs a misheard name by finding the words of the ask that sound most like the name given in
 * the correction. The name is reduced to a phonetic key, and runs of one to three neighbouring
 * words are reduced the same way and compared by edit distance. The closest run is replaced;
 * without one, or if the ask already contains the name, the result is null.
 */
import { doubleMetaphone } from 'double-metaphone'
import { distance } from 'fastest-levenshtein'
import { wordCount } from '../../speech/word-count.ts'
import { trimEndChars } from '../../util/trim-chars.ts'
import { SWAP_COMMON_RE } from './role-swap.ts'
import { replaceSpan, type TextSpan } from './spans.ts'

const MAX_RUN_WORDS = 3

/**
 * Dropping spaces and punctuation lets "Git Hub" and "GitHub" compare as equal.
 */
const squeezed = (text: string) => text.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '')

/** A key that is equal for words that sound alike, however they are split: "get hub" and "GitHub". */
export const phoneticKey = (words: string): string => doubleMetaphone(squeezed(words))[0]

/** Replaces the words of the ask that sound like `meantText`, which were probably misheard. */
export function soundAlikeSwap(ask: string, meantText: string): string | null {
  const meant = trimEndChars(meantText.trim().replace(/^(?:the|an?|my|our)\s+/i, ''), ' .,!?;:')
  if (wordCount(meant) > MAX_RUN_WORDS) return null
  const key = phoneticKey(meant)
  // A key this short would fit too many unrelated words.
  if (key.length < 3) return null

  const tokens = [...ask.matchAll(/[\p{L}\p{N}][\p{L}\p{N}'’-]*/gu)]
  let best: (TextSpan & { edits: number; words: number }) | undefined
  for (const [first, { index: start }] of tokens.entries()) {
    for (let words = 1; words <= MAX_RUN_WORDS && first + words <= tokens.length; words++) {
      const run = tokens.slice(first, first + words)
      if (run.every(([word]) => SWAP_COMMON_RE.test(word))) continue
      const end = run.at(-1)!.index + run.at(-1)![0].length
      const heard = ask.slice(start, end)
      // The ask already has the name, apart from case or spacing, so it was not misheard and
      // nothing at all is replaced.
      if (squeezed(heard) === squeezed(meant)) return null
      const heardKey = phoneticKey(heard)
      if (heardKey[0] !== key[0]) continue
      const edits = distance(heardKey, key)
      // "super base" gives SPRPS and "Supabase" SPPS, one edit apart, which passes. A key of three
      // characters must match exactly.
      if (edits > (key.length >= 4 ? 1 : 0)) continue
      // On equal edits the longer run wins, so that no part of a split name is left behind; on a
      // full tie the earlier one stays.
      if (!best || edits < best.edits || (edits === best.edits && words > best.words))
        best = { start, end, edits, words }
    }
  }
  return best ? replaceSpan(ask, best, meant) : null
}
