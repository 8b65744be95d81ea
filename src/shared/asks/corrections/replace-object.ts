/*
 * Works out which part of an earlier ask a short correction replaces, and returns the ask with
 * that part swapped. Corrections whose form settles their role are handed to one strategy, whose
 * answer is final even when it is null. The rest go through a chain of guesses, from times and
 * apps to names, destinations and plain objects, where the first result wins. Null leaves it to
 * the caller to combine the two texts in some other way.
 */
import { wordsOf } from '../../speech/word-count.ts'
import { wholeWords } from '../../util/phrase-pattern.ts'
import { destinationOf } from '../destination.ts'
import { stripTrail } from '../imperative.ts'
import { APP_ALIASES } from '../mentions/apps.ts'
import { hasVerbHead } from '../verbs.ts'
import { namesItsRole, roleSwap, SWAP_COMMON_RE, swapDirection, swapTime } from './role-swap.ts'
import { soundAlikeSwap } from './sound-alike.ts'
import { isProper, modifierSpanBeforeHead, properRuns, replaceSpan } from './spans.ts'

export interface CorrectionOptions {
  /**
   * Names of apps to recognise in addition to the keys of `APP_ALIASES`; case does not matter.
   */
  knownApps?: readonly string[]
}

const MAX_OBJECT_WORDS = 5
/** In a longer ask, a few words do not tell which part they replace. */
const MAX_ASK_CHARS = 400

const withoutArticle = (object: string) => object.replace(/^(?:the|my|an?) /i, '')

/** "Slack, not Discord" and "not Discord, Slack" name both sides. */
function swapNamed(ask: string, object: string): string | null {
  // "Slack, not Discord" gives meant "Slack" and old "Discord". If neither form matches, both stay
  // undefined and the result is null.
  const { old, meant } =
    (
      /^(?<meant>.+?),? (?:not|instead of) (?<old>.+)$/i.exec(object) ??
      /^not (?<old>.+?), (?<meant>.+)$/i.exec(object)
    )?.groups ?? {}
  const named = old ? wholeWords(withoutArticle(old)) : undefined
  return meant && named?.test(ask) ? ask.replace(named, () => withoutArticle(meant)) : null
}

function swapApp(ask: string, object: string, knownApps: readonly string[]): string | null {
  const apps = [...knownApps, ...Object.keys(APP_ALIASES)].map((app) => app.toLowerCase())
  if (!apps.includes(object.toLowerCase())) return null
  const lower = ask.toLowerCase()
  // Longer names go first, so that an app is not mistaken for a shorter one whose name it
  // contains. A match at index 0 is passed over, because a command begins with its verb.
  const named = apps
    .filter((app) => app && lower.includes(app))
    .toSorted((one, other) => other.length - one.length)
    .map(wholeWords)
    .find((app) => ask.search(app) > 0)
  return named ? ask.replace(named, () => object) : null
}

/** "The blue folder" replaces the words that describe "folder" in the ask. */
function swapModifiers(ask: string, object: string): string | null {
  // With "the blue folder", the head is "folder" and "blue" replaces "big red" in "open the big
  // red folder". A single word has no modifiers to offer.
  const words = wordsOf(withoutArticle(object))
  const span = words.length > 1 ? modifierSpanBeforeHead(ask, words.at(-1)!) : null
  return span && replaceSpan(ask, span, words.slice(0, -1).join(' '))
}

/** The first word of a sentence has a capital without being a name. */
function namesIn(ask: string) {
  // Positions are found in the text after the first word, so the offset is added back. Without a
  // space the offset is 0 and the whole ask is searched.
  const offset = ask.indexOf(' ') + 1
  return properRuns(ask.slice(offset)).map(({ start, text }) => ({
    start: offset + start,
    end: offset + start + text.length,
  }))
}

function swapDestination(ask: string, object: string): string | null {
  const name = destinationOf(ask)?.name
  return name ? ask.replace(wholeWords(name), () => withoutArticle(object)) : null
}

/** Returns the ask with its object replaced, or null when it is not clear what the new object replaces. */
export function replaceObject(
  ask: string,
  newObject: string,
  options: CorrectionOptions = {},
): string | null {
  const object = stripTrail(newObject)
  if (!object || ask.length > MAX_ASK_CHARS) return null
  // The order of these checks matters. Words such as "up" can only flip a direction, and a
  // correction that names both sides is handled before the word limit, which it may exceed.
  if (SWAP_COMMON_RE.test(object)) return swapDirection(ask, object)
  if (/\b(?:not|instead of)\b/i.test(object)) return swapNamed(ask, object)
  if (wordsOf(object).length > MAX_OBJECT_WORDS) return null
  if (namesItsRole(object)) return roleSwap(ask, object)
  // "Another one" names no thing that could be put into the ask.
  if (/\b(?:other|another|different|ones?)\b/i.test(object)) return null

  // Times come before names, so that "Friday" does not replace "Paris" in "what's the weather in
  // Paris".
  const swapped =
    swapTime(ask, object) ??
    swapApp(ask, object, options.knownApps ?? []) ??
    swapModifiers(ask, object) ??
    soundAlikeSwap(ask, object)
  if (swapped) return swapped
  const names = isProper(object) ? namesIn(ask) : []
  // Two names leave it open which is meant: "Paris" after "ask Anna about Rome" gives null.
  if (names.length > 0) return names.length === 1 ? replaceSpan(ask, names[0]!, object) : null
  // A joining word or preposition means more than one part could be the object, so the plain
  // object swap is not tried.
  const isPlainCommand = hasVerbHead(ask) && !/ (?:and|then|to|for|at|about) /i.test(ask)
  return swapDestination(ask, object) ?? (isPlainCommand ? roleSwap(ask, object) : null)
}
