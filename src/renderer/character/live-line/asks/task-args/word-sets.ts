import { hasVerbHead } from '../../../../../shared/asks/verbs.ts'
import { wordsOf } from '../../../../../shared/speech/word-count.ts'
import { wordSet } from '../../../../../shared/util/words.ts'

const ASK_GLUE = wordSet(
  `the and for with from into onto about that this these those then than there here its our your their his her them
  they you she him was were are has have had been will would can could should does did not but also just please
  what which who when where how any all some one out off over inside within using user
  saying says reading called titled named`,
)
const LEAD_WORDS = wordSet(
  `hey okay yeah yes well jarn actually maybe kindly quickly now like want wanna need let lets let's try help thanks
  thank`,
)
const CONSEQUENTIAL_VERBS = wordSet(
  `send email forward reply share invite submit post publish tweet upload deploy push merge delete remove erase
  trash purge discard wipe reset overwrite uninstall cancel unsubscribe buy sell order pay purchase book subscribe
  transfer`,
)

const MIN_CONTENT_CHARS = 3
const POINTER_RE = /\b(?:it|this|that|these|those|them|here|there)\b/gi
const PLACE_RE =
  /\b(?:in|into|inside|within|on|at|from|under|via|using) (?:(?:the|my|your|their|an?) )?(\S+)/gi
/** An address or a path. */
const ADDRESS_RE = /[\p{L}\p{N}][.@/\\][\p{L}\p{N}]/u

const askWords = (text: string): string[] =>
  (
    text
      .toLowerCase()
      .replaceAll('’', "'")
      .match(/[\p{L}\p{N}]+(?:'\p{L}+)*/gu) ?? []
  ).map((word) => word.replace(/'s$/, ''))

export const contentWords = (text: string): string[] =>
  askWords(text).filter((word) => word.length >= MIN_CONTENT_CHARS && !ASK_GLUE.has(word))

/** The words that say what an ask is about. */
export const targetWords = (text: string): string[] => contentWords(text).filter((word) => !hasVerbHead(word))

export const distinctTargets = (text: string): string[] => [
  ...new Set(targetWords(text).filter((word) => !LEAD_WORDS.has(word))),
]

export const consequentialVerbsIn = (text: string): string[] =>
  askWords(text).filter((word) => CONSEQUENTIAL_VERBS.has(word))

export const pointerCount = (text: string): number => text.match(POINTER_RE)?.length ?? 0

/** Returns a test of whether every word of a name or phrase occurs in the text. */
export function occursIn(text: string): (words: string) => boolean {
  const known = new Set(askWords(text))
  return (words) => askWords(words).every((word) => known.has(word))
}

/** Returns the capitalised words that do not start a sentence, in lower case. */
export function namesIn(text: string): string[] {
  const tokens = wordsOf(text.replaceAll('’', "'"))
  return tokens.flatMap((token, at) => {
    if (at === 0 || /[.!?:]$/.test(tokens[at - 1]!)) return []
    const word = (/[\p{L}\p{N}](?:.*[\p{L}\p{N}'])?/u.exec(token)?.[0] ?? '').replace(/'s$/, '')
    return /^\p{Lu}[\p{L}\p{N}'-]/u.test(word) ? [word.toLowerCase()] : []
  })
}

/** Whether the model's ask names a place, an address or a path that the user did not say. */
export function addsUnsaidLocator(modelAsk: string, userWords: string): boolean {
  const places = [...modelAsk.matchAll(PLACE_RE)].flatMap(([, place = '']) => contentWords(place))
  const addresses = wordsOf(modelAsk).filter((token) => ADDRESS_RE.test(token))
  return ![...places, ...addresses].every(occursIn(userWords))
}
