import { distance } from 'fastest-levenshtein'
import { phoneticKey } from '../../../../shared/asks/corrections/sound-alike.ts'
import { hasVerbHead } from '../../../../shared/asks/verbs.ts'
import type { VocabPair } from '../../../../shared/memory/item.ts'
import { escapeRegExp } from '../../../../shared/util/phrase-pattern.ts'
import { hasVowelsOf, isSpellingOf } from '../grounding/sounds.ts'
import { looksNonDictionary } from '../terms/non-dictionary.ts'
import { normKey, splitWord } from '../words.ts'

const VOCABULARY_MATCH_THRESHOLD = 0.82
const KEY_MIN_CHARS = 3
const COMPOUND_MIN_CHARS = 5
const LONG_NAME_CHARS = 8
/** A path, an address, a flag or a file name. */
const LITERAL_RE = /[/@\\]|^--|\.[A-Za-z]{2,4}\W*$/

export type VocabularyEntry = ReturnType<typeof entryOf>

function entryOf(term: string) {
  const norm = normKey(term)
  const trigrams = new Set(Array.from({ length: norm.length - 2 }, (_, at) => norm.slice(at, at + 3)))
  const isCompound = /[a-z][A-Z]|[A-Za-z]\d|\d[A-Za-z]/.test(term.replace(/^Ma?c(?=[A-Z])|[^A-Za-z\d]/g, ''))
  return { term, norm, trigrams, isCompound, sound: phoneticKey(term), digits: norm.replace(/\D/g, '') }
}

export const vocabEntries = (vocabulary: readonly string[]): VocabularyEntry[] =>
  vocabulary.map(entryOf).filter(({ norm }) => norm.length >= KEY_MIN_CHARS)

/** "YouTubers" and "iPhones" are heard right. */
const isFormOf = (heard: string, norm: string) =>
  heard.startsWith(norm) && /^(?:e?rs?|s|ed|ing)$/.test(heard.slice(norm.length))

/** "Text Edith" is an ask to text her, and "FaceTime Tim" one to call him. "Linked Inn" is LinkedIn. */
function goesOnAfter(term: VocabularyEntry, heard: VocabularyEntry): boolean {
  const [first = ''] = heard.term.split(/\s/)
  return heard.norm.startsWith(term.norm) && (hasVerbHead(heard.term) || normKey(first) === term.norm)
}

function vocabularySimilarity(heard: VocabularyEntry, term: VocabularyEntry, spellingOnly: boolean): number {
  if (heard.norm === term.norm) return 1
  if (isFormOf(heard.norm, term.norm)) return 0
  const isLong = Math.min(heard.norm.length, term.norm.length) >= LONG_NAME_CHARS
  if (!heard.sound || heard.sound[0] !== term.sound[0]) return 0
  if (Math.abs(heard.norm.length - term.norm.length) > 3) return 0
  // A sound key has no digits, so "GPT-5" would otherwise become "GPT-4".
  if (heard.digits && term.digits && heard.digits !== term.digits) return 0
  const shared = [...heard.trigrams].filter((trigram) => term.trigrams.has(trigram)).length
  const dice = (2 * shared) / (heard.trigrams.size + term.trigrams.size)
  if (spellingOnly) {
    // Such a term is often a person's full name, and "Sarah Johnson" is not "Sarah Johnston".
    if (/\s/.test(term.term) || goesOnAfter(term, heard)) return 0
    // "Open Drive" and "Text Eddie" are asks, and not OneDrive and TextEdit.
    const fitsCompound =
      term.isCompound && !hasVerbHead(heard.term) && heard.norm.length >= COMPOUND_MIN_CHARS
    return fitsCompound && distance(heard.norm, term.norm) <= (isLong ? 2 : 1) ? 1 : dice
  }
  // Krause and Grace, or Zhang and Zheng, sound alike and are different people.
  const mayBeName = isLong && distance(heard.norm, term.norm) <= 2 && hasVowelsOf(heard.norm, term.norm)
  if (!term.isCompound && !mayBeName) return isSpellingOf(heard.norm, term.norm) ? 1 : 0
  const lengths = [heard.sound.length, term.sound.length]
  if (Math.min(...lengths) < KEY_MIN_CHARS) return dice
  return Math.max(dice, 1 - distance(heard.sound, term.sound) / Math.max(...lengths))
}

/** Returns nothing when the heard text is a term already, or is close to two. */
function bestVocabularyMatch(text: string, entries: VocabularyEntry[], { spellingOnly = false } = {}) {
  const heard = entryOf(text)
  if (heard.norm.length < KEY_MIN_CHARS) return undefined
  const [hit, second] = entries.filter(
    (entry) => vocabularySimilarity(heard, entry, spellingOnly) >= VOCABULARY_MATCH_THRESHOLD,
  )
  return second || hit?.term.toLowerCase() === text.toLowerCase() ? undefined : hit?.term
}

/** One pass, the longest phrase first, so that no correction is applied to the result of another. */
function applyLearnedCorrections(text: string, learned: readonly VocabPair[]): string {
  if (learned.length === 0) return text
  const meantOf = new Map(learned.map(({ heard, meant }) => [heard.toLowerCase(), meant]))
  const phrases = [...meantOf.keys()].sort((a, b) => b.length - a.length).map(escapeRegExp)
  const pattern = new RegExp(
    `(?<![\\p{L}\\p{N}_./@-])(?:${phrases.join('|')})(?![\\p{L}\\p{N}_/@-]|\\.\\w)`,
    'giu',
  )
  return text.replace(pattern, (heard) => meantOf.get(heard.toLowerCase()) ?? heard)
}

const mayBeOneName = (first: string, second: string) =>
  [first, second].every((core) => /^[A-Z\d]/.test(core)) &&
  ([first, second].some(looksNonDictionary) || normKey(first + second).length >= COMPOUND_MIN_CHARS)

/** Applies the learned corrections, then replaces unusual words and capitalised pairs by the terms they resemble. */
export function correctWithVocabulary(
  text: string,
  entries: VocabularyEntry[],
  learned: readonly VocabPair[],
): string {
  // Words are at the even indexes, the whitespace between them at the odd ones.
  const parts = applyLearnedCorrections(text, learned).split(/(\s+)/)

  function match(heard: string, spellingOnly: boolean) {
    const term = bestVocabularyMatch(heard, entries, { spellingOnly })
    if (term) console.log(`[jarn-voice] corrected "${heard}" -> "${term}" (vocabulary)`)
    return term
  }

  for (let at = 0; at < parts.length; at += 2) {
    const word = splitWord(parts[at]!)
    if (!word || !/[A-Za-z]/.test(word.core) || LITERAL_RE.test(parts[at]!)) continue
    const next = parts[at + 1] === ' ' && !word.possessive && !word.trail ? splitWord(parts[at + 2]!) : null
    const isPair = next && !next.lead && mayBeOneName(word.core, next.core)
    const joined = isPair && match(`${word.core} ${next.core}`, true)
    if (joined) parts.splice(at, 3, word.lead + joined + next.possessive + next.trail)
    else if (looksNonDictionary(word.core))
      parts[at] = word.lead + (match(word.core, false) ?? word.core) + word.possessive + word.trail
  }
  return parts.join('')
}
