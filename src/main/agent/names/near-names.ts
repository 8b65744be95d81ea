/*
 * Finds words in an ask that were probably misheard names, such as "kurser" for "Cursor".
 * `nearNames` takes single words and adjacent pairs, skips those that are spelled like something
 * known, and scores the rest against each name's forms by spelling and by sound. The results are
 * grouped by their best candidate and sorted by its score. Names are compared by their `normName`
 * keys throughout.
 */
import { NEAR_SPELL_MIN, normName } from '../../../shared/ranking/letter-bag.ts'
import { spellingScore, tokens } from './similarity.ts'

const MIN_LEN = 4
const SHORT_NAME = 6
/**
 * One wrong letter in five still passes at 0.8, one in four does not.
 */
const SHORT_SPELL_MIN = 0.8
const NEAR_SOUND_MIN = 0.75
const NEAR_SCORE_MIN = 0.78
/**
 * Smaller than `NEAR_CLEAR_MARGIN`, so weight alone can't make one of two equally near names
 * clear.
 */
const PRIOR = 0.05
const NEAR_CLEAR_MARGIN = 0.08
const MAX_CANDIDATES = 3
const MAX_HEARD = 3

export interface KnownName {
  /** Aliases of one thing share an id. */
  id: string
  name: string
  kind: string
  /** A prior from 0 to 1. */
  weight: number
}

interface Candidate {
  name: string
  id: string
  kind: string
  score: number
}

export interface NearName {
  heard: string
  /** Best first. */
  candidates: Candidate[]
  /** The first candidate stands out. */
  clear: boolean
}

/** Applied in this order. "X" marks the "sh" sound; it is upper case so that no later rule changes it. */
const SOUND_RULES: readonly [RegExp, string][] = [
  [/^(?:[kgp](?=n)|w(?=r)|p(?=s))/, ''],
  [/tio(?=n)/g, 'X'],
  [/sch/g, 'sk'],
  [/[sc]h/g, 'X'],
  [/ph/g, 'f'],
  [/ck/g, 'k'],
  [/th/g, 't'],
  [/c(?=[eiy])/g, 's'],
  [/g(?=[eiy])/g, 'j'],
  [/^x/, 's'],
  [/x/g, 'ks'],
  [/[bvf]/g, 'p'],
  [/d/g, 't'],
  [/[gqc]/g, 'k'],
  [/z/g, 's'],
]

/**
 * The single words let "chrome" stand for "Google Chrome".
 */
const formsOf = (name: string): string[] => [name, ...tokens(name)]

export function soundKey(word: string): string {
  const letters = normName(word).replace(/\d/g, '')
  const sounds = SOUND_RULES.reduce((text, [from, to]) => text.replace(from, to), letters)
  // Vowels are dropped, but an initial one leaves an "a", so that "Obsidian" gives "apstn" and
  // differs from a word that starts with the "p".
  const head = /^[aeiouy]/.test(sounds) ? 'a' : ''
  // Doubles are merged last, because dropping the vowels can bring equal letters together.
  return (head + sounds.replace(/[aeiouyhw]/g, '')).replace(/(.)\1+/g, '$1')
}

/**
 * Two keys without letters both sound like the empty text, for which the score would divide zero
 * by zero.
 */
const sim = (a: string, b: string): number => (a === b ? 1 : spellingScore(a, b))

function nearScoreOfKeys(a: string, b: string): number {
  const shorter = Math.min(a.length, b.length)
  // Equal keys score 0 because they were heard correctly.
  if (shorter < MIN_LEN || a === b) return 0
  const spell = sim(a, b)
  if (spell < (shorter < SHORT_NAME ? SHORT_SPELL_MIN : NEAR_SPELL_MIN)) return 0
  const sound = sim(soundKey(a), soundKey(b))
  const mean = (spell + sound) / 2
  return sound >= NEAR_SOUND_MIN && mean >= NEAR_SCORE_MIN ? mean : 0
}

/** How much a heard text looks and sounds like a name. An exact spelling scores 0. */
export const nearScore = (heard: string, form: string): number =>
  nearScoreOfKeys(normName(heard), normName(form))

/** The words of a text, followed by its pairs of adjacent words. */
function spansOf(text: string): string[] {
  // Cuts punctuation off both ends of a word but keeps it inside, as in "don't". Words without an
  // ASCII letter or digit vanish.
  const words = text.split(/\s+/).flatMap((word) => /[a-z\d](?:.*[a-z\d])?/i.exec(word) ?? [])
  return [...new Set([...words, ...words.slice(1).map((word, at) => `${words[at]} ${word}`)])]
}

function candidatesFor(key: string, names: readonly (KnownName & { keys: string[] })[]): Candidate[] {
  const byId = new Map<string, Candidate>()
  for (const { id, name, kind, weight, keys } of names) {
    const near = Math.max(...keys.map((form) => nearScoreOfKeys(key, form)))
    if (near === 0) continue
    // A nearness of 0.833 with the weight 0.5 gives 0.858. Rounding lets nearly equal scores tie,
    // and the shorter alias then wins.
    const score = Number((near + PRIOR * Math.min(1, Math.max(0, weight))).toFixed(3))
    const kept = byId.get(id)
    if (!kept || score > kept.score || (score === kept.score && name.length < kept.name.length))
      byId.set(id, { name, id, kind, score })
  }
  // Different ids with the same name become one candidate; otherwise they would take up places and
  // keep the lead from being clear.
  const byName = Map.groupBy(byId.values(), ({ name }) => normName(name))
  return [...byName.values()]
    .map((same) => same.reduce((best, each) => (each.score > best.score ? each : best)))
    .sort((a, b) => b.score - a.score || a.name.localeCompare(b.name))
    .slice(0, MAX_CANDIDATES)
}

/** Finds the spans of an ask that sound like a known name without being spelled like it. */
export function nearNames(
  text: string,
  names: readonly KnownName[],
  { known = [] }: { known?: readonly string[] } = {},
): NearName[] {
  const keyed = names.map((row) => ({ ...row, keys: [...new Set(formsOf(row.name).map(normName))] }))
  const knownWords = known
    .flatMap((each) => each.split(/[^a-z\d]+/i))
    .filter(({ length }) => length >= MIN_LEN)
  // Words from `known` silence a span but are never offered as candidates.
  const exact = new Set([...keyed.flatMap(({ keys }) => keys), ...knownWords.map(normName)])
  const found = new Map<string, NearName>()
  for (const heard of spansOf(text)) {
    const key = normName(heard)
    if (key.length < MIN_LEN || /^\d+$/.test(key)) continue
    // A pair is dropped if either word is exact, so "open Cursor" is not taken for a misheard
    // name.
    if (exact.has(key) || heard.split(' ').some((word) => exact.has(normName(word)))) continue
    const candidates = candidatesFor(key, keyed)
    const [lead, second] = candidates
    // Single words come before pairs, so the first span that leads to an id keeps it, even if a
    // later one scores higher.
    if (!lead || found.has(lead.id)) continue
    found.set(lead.id, {
      heard,
      candidates,
      clear: !second || lead.score - second.score >= NEAR_CLEAR_MARGIN,
    })
  }
  return [...found.values()]
    .sort((a, b) => b.candidates[0]!.score - a.candidates[0]!.score)
    .slice(0, MAX_HEARD)
}
