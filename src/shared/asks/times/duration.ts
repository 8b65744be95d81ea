import { NUMBER_WORD_VALUES } from '../../speech/number-words.ts'
import { phrase } from '../../util/phrase-pattern.ts'

const MINUTE_MS = 60_000
const DAY_MS = 24 * 60 * MINUTE_MS
/** By the first letter of the unit word. */
const UNIT_MS: Record<string, number> = {
  s: 1000,
  m: MINUTE_MS,
  h: 60 * MINUTE_MS,
  d: DAY_MS,
  w: 7 * DAY_MS,
}

const NUM_WORDS = new Map([
  ...[...NUMBER_WORD_VALUES].filter(([, value]) => value < 100),
  ...Object.entries({ a: 1, an: 1, couple: 2, few: 3 }),
])

export const NUM = phrase`
  \d+(?:\.\d+)?|(?:a )?couple(?: of)?|a few|
  (?:twenty|thirty|forty|fifty|sixty|seventy|eighty|ninety)[ -](?:one|two|three|four|five|six|seven|eight|nine)|
  ${[...NUM_WORDS.keys()]}`
const UNIT = phrase`seconds?|secs?|minutes?|mins?|hours?|hrs?|days?|weeks?|(?<=\d)[smh]`
const FRACTION = phrase` and (?:a half|a quarter|three quarters)`
const AMOUNT = phrase`${NUM}${FRACTION}?[ -]?${UNIT}(?![a-z])`
/** The "30" of "1 hour 30". */
const MINUTES_OF_HOUR = phrase`
  (?<=hours?) (?:and )?(?:[1-5]\d|ten|fifteen|twenty|thirty|forty(?:[ -]five)?|fifty)(?![\w.:-]| (?:min|sec|one))`

const PARTS_OF_HOUR = new Map([
  ['half a minute', 0.5],
  ['a quarter of an hour', 15],
  ['quarter of an hour', 15],
  ['a quarter hour', 15],
  ['half an hour', 30],
  ['a half hour', 30],
  ['half hour', 30],
  ['three quarters of an hour', 45],
])

/** A whole duration phrase. It has no groups, so that other patterns can include it. */
export const DURATION = phrase`
  ${[...PARTS_OF_HOUR.keys()]}|${AMOUNT}(?:${MINUTES_OF_HOUR}|(?:(?: and)? ?${AMOUNT}){0,2}${FRACTION}?)`

const WHOLE_DURATION_RE = phrase`^${DURATION}$`
const AMOUNTS_RE = new RegExp(phrase`(?<![a-z]{2})(${NUM})(${FRACTION})?[ -]?(${UNIT})(?![a-z])`, 'g')
const LAST_FRACTION_RE = phrase`${FRACTION}$`
const LAST_MINUTES_RE = phrase`${MINUTES_OF_HOUR}$`

/** Removes the commas of a sentence and of "1,200", but not that of "2,5", which would become 25. */
export const withoutCommas = (text: string): string => text.replace(/,(?!\d{1,2}\b)/g, '')

/** Returns NaN when the word is no number. */
export function numberOf(word: string): number {
  const said = word.trim().replace(/^(?:a )?(couple|few)(?: of)?$/, '$1')
  if (/^\d/.test(said)) return Number(said)
  return said.split(/[ -]/).reduce((sum, part) => sum + (NUM_WORDS.get(part) ?? Number.NaN), 0)
}

/** Whether a bare number corrects a number of hours. "No, 10" after "1 hour" means ten minutes. */
export const mayCountHours = (words: string, hours: number): boolean =>
  numberOf(words) <= Math.max(4, 2 * hours)

const fractionOf = (words: string) =>
  words.endsWith('half') ? 0.5 : words.endsWith('quarters') ? 0.75 : words.endsWith('quarter') ? 0.25 : 0

/** Returns a duration phrase in milliseconds, or null when it is none or is zero. */
export function parseDuration(text: string): number | null {
  const said = text.toLowerCase().trim()
  if (!WHOLE_DURATION_RE.test(said)) return null
  const minutes = PARTS_OF_HOUR.get(said)
  if (minutes) return minutes * MINUTE_MS
  let total = 0
  let unitMs = 0
  for (const [, number, fraction = '', unit] of said.matchAll(AMOUNTS_RE)) {
    unitMs = UNIT_MS[unit![0]!]!
    total += (numberOf(number!) + fractionOf(fraction)) * unitMs
  }
  total += fractionOf(LAST_FRACTION_RE.exec(said)?.[0] ?? '') * unitMs
  const [minutesOfHour] = LAST_MINUTES_RE.exec(said) ?? []
  if (minutesOfHour) total += numberOf(minutesOfHour.replace(' and ', '')) * MINUTE_MS
  return Math.round(total) || null
}
