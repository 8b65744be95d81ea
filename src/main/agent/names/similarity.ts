import { distance } from 'fastest-levenshtein'

/** The least similarity at which two texts name the same app. */
export const APP_SIM = 0.7

const FILLER = new Set('the my an of to in on for and app application window tab'.split(' '))
const WORD_BOUNDARY =
  /(?<=\p{Ll})(?=\p{Lu})|(?<=\p{Lu})(?=\p{Lu}\p{Ll})|(?<=\p{L})(?=\p{N})|(?<=\p{N})(?=\p{L})/gu
const SEPARATORS = /[^\p{L}\p{N}]+/gu

/** The distinct lower-case words of a name, split at changes of case and at digits. */
export function tokens(text: string): string[] {
  const words = text.normalize('NFKC').replace(WORD_BOUNDARY, ' ').toLowerCase().split(SEPARATORS)
  const all = [...new Set(words.filter((word) => word.length >= 2))]
  const telling = all.filter((word) => !FILLER.has(word))
  return telling.length > 0 ? telling : all
}

export const compactKey = (text: string): string =>
  text.normalize('NFKC').toLowerCase().replace(SEPARATORS, '')

/** "Slack.app" and "Slack" are the same app. */
export const withoutAppSuffix = (name: string): string => name.trim().replace(/\.(?:exe|app|lnk)$/i, '')

export const spellingScore = (a: string, b: string): number =>
  1 - distance(a, b) / Math.max(a.length, b.length)

function tokenMatch(a: string, b: string): number {
  if (a === b) return 1
  if (Math.min(a.length, b.length) >= 4 && (a.startsWith(b) || b.startsWith(a))) return 0.8
  const spelling = spellingScore(a, b)
  return spelling >= 0.8 ? spelling : 0
}

function tokenScore(a: string[], b: string[]): number {
  if (a.length === 0 || b.length === 0) return 0
  const matched = a.reduce((sum, token) => sum + Math.max(...b.map((other) => tokenMatch(token, other))), 0)
  return 0.95 * Math.min(1, (2 * matched) / (a.length + b.length))
}

interface SplitName {
  key: string
  words: string[]
}

/** "Photo" is rather "Photos" than "Photo Booth", and "Word" rather "Microsoft Word" than "1Password". */
function containedScore(one: SplitName, other: SplitName): number {
  const [part, whole] = one.key.length < other.key.length ? [one, other] : [other, one]
  if (part.key.length < 4 || !whole.key.includes(part.key)) return 0
  if (`${part.key}s` === whole.key) return 0.94
  return part.words.every((word) => whole.words.includes(word)) ? 0.89 : 0.85
}

/** Prepares a name once, to compare it with many others. */
export function similarityTo(name: string): (other: string) => number {
  const key = compactKey(name)
  const words = tokens(name)
  return (other) => {
    const otherKey = compactKey(other)
    if (!key || !otherKey) return 0
    if (key === otherKey) return 1
    const otherWords = tokens(other)
    const spelling = spellingScore(key, otherKey)
    return Math.max(
      containedScore({ key, words }, { key: otherKey, words: otherWords }),
      tokenScore(words, otherWords),
      spelling >= 0.75 ? 0.9 * spelling : 0,
    )
  }
}

/** How well two names fit, from 0 to 1. Only names that differ in case and punctuation alone score 1. */
export const similarity = (a: string, b: string): number => similarityTo(a)(b)

export const namesSameApp = (a: string, b: string): boolean => similarity(a, b) >= APP_SIM
