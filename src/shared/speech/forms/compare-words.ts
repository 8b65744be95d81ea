import { distance } from 'fastest-levenshtein'
import { normText } from '../../util/norm-text.ts'
import { NUMBER_WORD_VALUES } from '../number-words.ts'
import { wordsOf } from '../word-count.ts'

/** Returns the words of a line with each number as one "#", so that "500" and "five hundred" compare equal. */
export function canonicalSpokenWords(text: string): string[] {
  return wordsOf(normText(text.replace(/['’]/g, '')))
    .map((word) => (/^\d+$/.test(word) || NUMBER_WORD_VALUES.has(word) ? '#' : word))
    .filter((word, at, words) => word !== '#' || words[at - 1] !== '#')
}

/** Whether two words are equal, or long enough that one wrong letter is a slip of the transcript. */
export const sameSpokenWord = (one: string, other: string): boolean =>
  one === other || (Math.min(one.length, other.length) >= 4 && distance(one, other) === 1)
