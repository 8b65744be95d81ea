/*
 * Recognises asks about the user's home city and judges whether words can name a place. matchHome
 * strips the request words, refuses text that looks like code, and tries reading, clearing and
 * setting in that order. It checks only the form of a place; whether the words mean something
 * else, such as a flat or an app, is left to isNotAHome.
 */
import { stripRequestWords } from '../../../../shared/asks/lead-ins.ts'
import { APP_ALIASES } from '../../../../shared/asks/mentions/apps.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'

export type HomeAsk = { op: 'get' } | { op: 'clear' } | { op: 'set'; place: string }

const HOME = /my home(?: city| ?town| location)?/
/**
 * Keeps paths and code out, such as "my home is /home/ada".
 */
const CODE_RE = /[{}<>=;`/\\]/
/**
 * The noun is required here, unlike in HOME, so "what is my home" is not a question about the
 * city.
 */
const GET_RE = phrase`^(?:what(?:'s| is) my home(?: city| ?town| location)|where do i live|what city do i live in)$`
const CLEAR_RE = phrase`^(?:forget|clear|remove|delete|reset) (?:${HOME}|where i live)$`
/**
 * The place is matched lazily, so that closing words stay out of it: "Austin, TX these days" gives
 * "Austin, TX".
 */
const SET_RE = phrase`^(?:(?:remember|keep in mind|don't forget) (?:that )?)?(?:${HOME} is(?: in)?|(?:set|change|update) ${HOME} (?:to|as)|
  i (?:now )?live in|i(?:'m| am) based in|i(?:'ve| have)? (?:just )?moved to) (.+?)(?:(?: right)? now| these days| nowadays)?$`
/** Begins what is no longer the place's name: "Berlin with my wife". */
export const AFTER_PLACE = phrase`(?:with|for|at|alone|together|right now|since|until|during|near|but|because|where|and (?:i|we|my|work|study|have))\b`
/**
 * After "the" only the listed nouns are refused, with at most one word between, so "the second
 * floor" is no home but "The Hague" can be.
 */
const NOT_A_HOME_RE = phrase` ${AFTER_PLACE}|^(?:an?|my|our|your|this|that|very|so|too|on|not|where|step)\b|
  ^the (?:\w+ )?(?:city|town|village|country(?:side)?|suburbs?|woods|mountains|floor|chapter|level|team|page|step|slide|section|couch|sofa|kitchen)$|^fear of\b|
  \b(?:apartment|house|office|terminal|browser|fear|hope|denial|peace|pain|poverty|past|future|moment|mess|clean|quiet|here|there|cold|hot|warm|messy|dirty|safe|
  wrong|empty|ready|broken|desktop|downloads|documents|sales|marketing|management|support|typescript|python|
  (?:mon|tues|wednes|thurs|fri|satur|sun)day)$|
  ^(?:linux|ubuntu|windows|mac ?os|android|ios)$`

/** Null unless the words can be a place's name. */
export function cleanPlace(words: string): string | null {
  // Accepts 2 to 60 characters in at most five words, beginning with a letter. A longer
  // description such as "a flat that is far too small for us" is refused by its nine words.
  const place = trimEndChars(words.trim(), ' .!')
  return /^\p{L}[\p{L}\p{M} .,'’-]{1,59}$/u.test(place) && place.split(' ').length <= 5 ? place : null
}

/** People move to an app as well as to a city. */
export const isNotAHome = (place: string): boolean =>
  NOT_A_HOME_RE.test(place) || Object.hasOwn(APP_ALIASES, place.toLowerCase())

/** Recognises an ask that reads, clears or sets the home city. */
export function matchHome(raw: string): HomeAsk | null {
  const text = stripRequestWords(raw.replace(/^\s*(?:(?:please|actually|no),? )+/i, ''))
  if (CODE_RE.test(text)) return null
  if (GET_RE.test(text)) return { op: 'get' }
  if (CLEAR_RE.test(text)) return { op: 'clear' }
  const place = cleanPlace(SET_RE.exec(text)?.[1] ?? '')
  return place ? { op: 'set', place } : null
}
