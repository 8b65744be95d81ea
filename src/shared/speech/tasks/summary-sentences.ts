import { normText } from '../../util/norm-text.ts'
import { oneLine } from '../../util/one-line.ts'
import { phrase } from '../../util/phrase-pattern.ts'
import { trimEndChars } from '../../util/trim-chars.ts'
import { listWords } from '../../util/words.ts'
import { wordsOf } from '../word-count.ts'

/** Returns the text as one line with a closing mark. */
export function finishedSentence(text: string): string {
  const line = trimEndChars(oneLine(text), ' ,;:')
  return !line || /[.!?…]["”')]?$/.test(line) ? line : `${line}.`
}

const keyWordsOf = (sentence: string) =>
  new Set(wordsOf(normText(sentence)).filter((word) => word.length > 2))

/** The names and numbers of a sentence. */
const marksOf = (sentence: string) =>
  wordsOf(sentence)
    .slice(1)
    .filter((word) => /^\p{Lu}|\d/u.test(word))
    .map(normText)
    .sort()
    .join(' ')

/** "I checked the inbox" and "I checked the archive" share most words and still say two things. */
function isSlotSwap(one: string, other: string): boolean {
  const [words, otherWords] = [wordsOf(normText(one)), wordsOf(normText(other))]
  const differences = words.filter((word, at) => word !== otherWords[at]).length
  return words.length === otherWords.length && differences >= 1 && differences <= 2
}

function repeats(sentence: string, earlier: string): boolean {
  const [keys, earlierKeys] = [keyWordsOf(sentence), keyWordsOf(earlier)]
  const fewer = Math.min(keys.size, earlierKeys.size)
  if (fewer === 0) return sentence.trim().toLowerCase() === earlier.trim().toLowerCase()
  if (marksOf(sentence) !== marksOf(earlier) || isSlotSwap(sentence, earlier)) return false
  return [...keys].filter((word) => earlierKeys.has(word)).length >= 0.75 * fewer
}

export function collapseRepeats(sentences: readonly string[]): string[] {
  const kept: string[] = []
  for (const sentence of sentences)
    if (!kept.some((earlier) => repeats(sentence, earlier))) kept.push(sentence)
  return kept
}

const bareWords = (sentence: string) => wordsOf(trimEndChars(sentence, ' .!?'))

function firstDifference(words: string[], other: string[]): number {
  return words.findIndex((word, at) => word.toLowerCase() !== other[at]?.toLowerCase())
}

/** Returns the leading sentences of `rest` that differ from `first` only in their last two words. */
export function listContinuation(first: string, rest: readonly string[]): string[] {
  const words = bareWords(first)
  const end = rest
    .map(bareWords)
    .findIndex(
      (other) =>
        words.length < 3 || other.length !== words.length || firstDifference(words, other) < words.length - 2,
    )
  return rest.slice(0, end < 0 ? undefined : end)
}

/** Turns "I checked Mail." and "I checked Notes." into "I checked Mail and Notes." */
export function mergeListSentences(first: string, rest: readonly string[]): string {
  const words = bareWords(first)
  const others = listContinuation(first, rest).map(bareWords)
  if (others.length === 0) return first
  const headLength = Math.min(...others.map((other) => firstDifference(words, other)))
  const items = [words, ...others].map((sentence) => sentence.slice(headLength).join(' '))
  return `${words.slice(0, headLength).join(' ')} ${listWords(items)}.`
}

const UNREACHED_GOAL_RE = phrase`
  ^.{8,}?,? so (?:the )?(.{1,120}?) ha(?:s|ve)(?:n't| not) been (located|found|checked|opened|reached|done)(?: yet)?[.!]?$`

/** Turns "The search timed out, so the file hasn't been located" into "I haven't found the file yet." */
export function goalFirst(sentence: string): string {
  const [, goal, verb] = UNREACHED_GOAL_RE.exec(sentence) ?? []
  return goal ? `I haven't ${verb!.toLowerCase().replace('located', 'found')} the ${goal} yet.` : sentence
}

/** Cuts a sentence to `cap` words, at a clause where there is one. */
export function clauseCut(sentence: string, cap: number): string {
  const words = wordsOf(sentence)
  if (words.length <= cap) return sentence
  const head = words.slice(0, cap).join(' ')
  const clause = Math.max(head.lastIndexOf(', '), head.lastIndexOf('; '))
  const cut =
    clause > 0.4 * head.length
      ? head.slice(0, clause)
      : head.replace(/ (?:and|but|or|so|the|an?|to|of|for|that|which|never|not)$/i, '')
  return `${trimEndChars(cut, ' ,;:')}.`
}
