import { wordCount, wordsOf } from '../../speech/word-count.ts'
import { oneLine } from '../../util/one-line.ts'
import { phrase, wholeWords } from '../../util/phrase-pattern.ts'
import { trimEndChars } from '../../util/trim-chars.ts'
import { mayCountHours, numberOf } from '../times/duration.ts'
import { hasVerbHead } from '../verbs.ts'

const PREPS = phrase`to|into|in|on|at|from|with|for|under|inside|about`
const PREP_HEAD_RE = phrase`^(${PREPS}) \S`

const NUMBER_WORD = phrase`
  (?:twenty|thirty|forty|fifty|sixty|seventy|eighty|ninety)(?:[ -](?:one|two|three|four|five|six|seven|eight|nine))?|
  one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|(?:thir|four|fif|six|seven|eigh|nine)teen`
const NUMBER_RE = phrase`\b(?:\d+(?:[.,:]\d+)*|${NUMBER_WORD})\b`
const PLACE_RE = phrase`\b(?:in|on|under|inside) (?!an?\b)\S`
const BARE_NUMBER_RE = phrase`^${NUMBER_RE}( (?!ones?$)[a-z]+)?$`

const ONE_RE = phrase`^(?:the )?(?!(?:the|this|that|these|those|which|other|another|wrong|right|same|different) )(\S+)
  (?: ones?|(?<=^the (?:first|second|third|fourth|fifth|last|next|previous)))$`
const DESCRIBED_RE = phrase`\b((?:all the|all my|the|my|these|those|this|that) )(\S+)(?= (?!(?:${PREPS}|and)\b)\S)`

export const SWAP_COMMON_RE = phrase`
  ^(?:an?|the|my|it|that|this|these|those|them|one|ones|yes|yeah|no|nope|not|ok|okay|sure|please|thanks|thank you|
  here|there|now|later|again|off|out|up|down|left|both|all|more|less|other|me|you|i|is|
  and|or|what|why|how|who|when|where|sorry|wait|never mind|nevermind|good|great|fine|right|wrong|${PREPS})$`
const COMPARATIVE_RE =
  /^(?:shorter|longer|bigger|smaller|simpler|faster|slower|louder|quieter|better|earlier|cheaper|easier|newer|older|nicer|funnier|warmer|brighter|darker|higher|lower|closer)$/i
const OBJECT_DET_RE = phrase`^(?:all the|all my|the|my|our|an?|this|that|these|those) `
const COMMAND_RE = phrase`^(\S+(?: (?:up|down|out|on|off))?) (.+?)((?: (?:up|down|on|off))?(?: ${PREPS} .*)?)$`

/** "In Celsius" says in which form, and takes no place: "the weather in Rome". */
const FORM_RE = phrase`
  ^in (?:celsius|fahrenheit|kelvin|(?:us |british )?(?:dollars?|pounds?)|euros?|yen|francs?|(?:square )?(?:miles|kilomet(?:er|re)s|met(?:er|re)s|feet|inches)|
  km|kilos?|kilograms?|grams?|lit(?:er|re)s|gallons|percent|metric|minutes|hours|days|words|numbers|english|german|french|spanish|italian|
  portuguese|dutch|polish|russian|turkish|arabic|chinese|japanese|korean)\b`
/** "As a PDF", "of Anna", "dim them" and "a bit" name no thing. */
const NO_OBJECT_RE = phrase`^(?:as|of|by|via|like|than|per) |\b(?:it|them|him|her|us|me|ones?)$|^an? (?:bit|little)\b`

const DIRECTIONS = [
  ['on', 'off'],
  ['up', 'down'],
  ['left', 'right'],
]

const TIME_RE = phrase`
  \b(?:today|tonight|tomorrow|(?:mon|tues|wednes|thurs|fri|satur|sun)day|morning|afternoon|evening|week(?:end)?|month|
  noon|midnight|january|february|march|april|may|june|july|august|(?:septem|octo|novem|decem)ber|
  \d+ ?[ap]m|\d+:\d\d|o'clock|at ${NUMBER_RE}|in (?:an?|half an|${NUMBER_RE}) (?:minute|hour|day|week|month)s?)\b`
/** "Tomorrow" or "Friday evening" alone takes the place of no thing or name. */
const ONLY_TIME_RE = phrase`
  ^(?:(?:next|this) )?(?:today|tonight|tomorrow|(?:mon|tues|wednes|thurs|fri|satur|sun)day|morning|afternoon|evening|
  week(?:end)?|month|noon|midnight)(?: (?:morning|afternoon|evening|night))?$`

const DAY = phrase`today|tomorrow|(?:mon|tues|wednes|thurs|fri|satur|sun)day`
const DAY_CORRECTION_RE = phrase`^(?:(?:on|for) )?${DAY}$`
const DAY_RE = phrase`(?<!\b(?:to|from|by|until|since|before|after|last|next|this|every) )(?:\b(?:on|for) )?\b${DAY}\b(?![\x27’])`

const HOURS_RE = phrase`(${NUMBER_RE})[ -]hours?\b`
const AMOUNT_RE = phrase`^(?:at|for|to) (?:${NUMBER_RE}|\d+(?::\d\d)?(?=[ap]m))(?: ?([ap]m)\b)?`

/** "10" in place of the "1" of "1 hour" may mean ten minutes. */
function mayMeanMinutes(ask: string, number: string): boolean {
  const hours = HOURS_RE.exec(ask)?.[1]
  return hours !== undefined && !mayCountHours(number.toLowerCase(), numberOf(hours.toLowerCase()))
}

/** "At 8" in place of "at 7 pm tomorrow" changes neither the day nor the half of it, and "for 10" keeps the minutes. */
function swapAmount(place: string, correction: string): string {
  const [old = '', half] = AMOUNT_RE.exec(place) ?? []
  const [hour, ownHalf] = AMOUNT_RE.exec(correction) ?? []
  if (!old || hour !== correction) return correction
  if (mayMeanMinutes(place, correction.replace(/^\w+ /, ''))) return `${place} (${correction})`
  const [from, to] = [old, hour].map((text) => Number(/\d+/.exec(text)?.[0]))
  // "At 1" after "at 11 am" is in the afternoon.
  const isNear = to !== 12 && Math.abs(to! - from!) < 5
  return `${hour}${half && !ownHalf && isNear ? ` ${half}` : ''}${place.slice(old.length)}`
}

/** "Turn it up", corrected by "down". */
export function swapDirection(ask: string, word: string): string | null {
  const pair = DIRECTIONS.find((each) => each.includes(word.toLowerCase()))
  const old = pair && wholeWords(pair.find((each) => each !== word.toLowerCase())!)
  return old?.test(ask) ? ask.replace(old, word.toLowerCase()) : null
}

/** The "Tom" of "send Tom the report". */
const RECIPIENT_RE =
  /(?<=^(?:[Ss]end|[Ee]mail|[Tt]ext|[Mm]essage|[Ff]orward|[Gg]ive|[Ss]how) )\p{Lu}\S*(?: \p{Lu}\S*)?(?= (?:the|my|our|an?|this|that) )/u

/** In "remind me tomorrow to call Ben", "on Friday" takes the place of the only day. */
function swapDay(ask: string, correction: string): string | null {
  const isOnly = DAY_RE.test(ask) && !DAY_RE.test(ask.replace(DAY_RE, ''))
  if (!isOnly || !DAY_CORRECTION_RE.test(correction)) return null
  const isWeekday = /^(?!today)\w+day$/i.test(correction)
  return ask.replace(DAY_RE, (old) => ((isWeekday && /^(?:on|for) /i.exec(old)?.[0]) || '') + correction)
}

/** Returns null when the correction is not only a time, or when its place in the ask is that of a name. */
export function swapTime(ask: string, correction: string): string | null {
  if (!ONLY_TIME_RE.test(correction)) return null
  return swapDay(ask, correction) ?? (TIME_RE.test(ask) ? null : `${ask} (${correction})`)
}

function swapPlace(ask: string, preposition: string, correction: string): string {
  const old = phrase`\b${[preposition]} .+?(?= (?:${PREPS}|and|then|saying|telling|asking)\b|[,;!?]|\.(?: |$)|$)`
  const onDay = swapDay(ask, correction)
  if (onDay) return onDay
  if (preposition === 'to' && RECIPIENT_RE.test(ask)) {
    // In "send Tom the way to Rome", either name may be meant.
    if (/ to \p{Lu}/u.test(ask)) return `${ask} (${correction})`
    return ask.replace(RECIPIENT_RE, () => correction.slice(3))
  }
  // "For tomorrow" adds to "a table for two".
  const isTime = TIME_RE.test(correction)
  const replaced = old.exec(ask)?.[0]
  const isAlike = (form: RegExp) => replaced !== undefined && form.test(replaced) === form.test(correction)
  if (isAlike(TIME_RE) && isAlike(FORM_RE)) return ask.replace(old, (place) => swapAmount(place, correction))
  // "On the desktop in Documents" would be one place, and "call mom tomorrow on Friday" would name two days.
  const isInstead = !replaced && PLACE_RE.test(correction) && PLACE_RE.test(ask)
  return isInstead || (isTime && TIME_RE.test(ask)) ? `${ask} (${correction})` : `${ask} ${correction}`
}

function swapNumber(ask: string, correction: string, hasUnit: boolean): string | null {
  const old = hasUnit ? phrase`${NUMBER_RE}(?: (?!(?:${PREPS}|and)\b)[a-z]+)?` : NUMBER_RE
  // After "book a table for two at 7", a bare "8" may mean either number.
  if (!hasUnit && (old.test(ask.replace(old, '')) || mayMeanMinutes(ask, correction))) return null
  return old.test(ask) ? ask.replace(old, () => correction) : null
}

function swapDescription(ask: string, word: string): string | null {
  const old = DESCRIBED_RE.exec(ask)?.[2]
  if (!old || old.toLowerCase() === word.toLowerCase()) return null
  return ask.replace(DESCRIBED_RE, (_, determiner) => determiner + word)
}

function swapObject(ask: string, correction: string): string | null {
  if (wordCount(correction) > 2 || hasVerbHead(correction) || SWAP_COMMON_RE.test(correction)) return null
  if (NO_OBJECT_RE.test(correction)) return null
  const [, verb, object, tail = ''] = COMMAND_RE.exec(ask) ?? []
  if (!object) return null
  const determiner = OBJECT_DET_RE.exec(object)?.[0] ?? ''
  const name = object.slice(determiner.length)
  const old = wordsOf(name)
  // "Mom I am late" is a recipient and a message.
  const hasClause = /\b(?:I|we|you|he|she|they|it's|that)\b/i.test(name)
  // "Shorter" takes the place of "longer", but not that of "a poem".
  if (COMPARATIVE_RE.test(correction) && !COMPARATIVE_RE.test(old.at(-1)!)) return null
  if (hasClause || old.length > 3 || NUMBER_RE.test(object)) return null
  const meant = wordsOf(correction.replace(OBJECT_DET_RE, ''))
  const kept = [...wordsOf(determiner), ...old.slice(0, -meant.length)]
  const ownDeterminer = OBJECT_DET_RE.exec(correction)?.[0].trim()
  // "A letter" in place of "an email" keeps its own article.
  if (ownDeterminer && (kept.length === 0 || OBJECT_DET_RE.test(`${kept.at(-1)} `)))
    kept.splice(-1, 1, ownDeterminer)
  const swapped = [...kept, ...meant].join(' ')
  return swapped.toLowerCase() === object.toLowerCase() ? null : `${verb} ${swapped}${tail}`
}

/** Whether a phrase shows by its form what it replaces: "to Desktop", "ten minutes", "the blue ones". */
export const namesItsRole = (text: string): boolean =>
  [PREP_HEAD_RE, BARE_NUMBER_RE, ONE_RE].some((form) => form.test(text))

/** Puts a short correction in the place of the part of the ask that has the same role. */
export function roleSwap(askText: string, correctionText: string): string | null {
  const ask = trimEndChars(oneLine(askText), ' .!?')
  const correction = trimEndChars(oneLine(correctionText), ' .!?')
  if (!ask || !correction || wordCount(correction) > 5) return null
  const place = PREP_HEAD_RE.exec(correction)
  if (place) return swapPlace(ask, place[1]!, correction)
  const number = BARE_NUMBER_RE.exec(correction)
  if (number) return swapNumber(ask, correction, number[1] !== undefined)
  const described = ONE_RE.exec(correction)
  return described ? swapDescription(ask, described[1]!) : swapObject(ask, correction)
}
