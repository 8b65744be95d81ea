/*
 * Tidies a raw transcript before its names are checked. Each step works on the text that the last
 * one left and records a correction only if it changed something. Caps lock is judged after the
 * fillers are gone, and the result is remembered because lower case hides whether "a" was a
 * letter.
 */
import { wordCount, wordsOf } from '../../../../shared/speech/word-count.ts'
import { sentenceCase, splitWord } from '../words.ts'
import { type Grounded, type GroundingCorrection, namesKnown, type TranscriptContext } from './context.ts'

/** Fillers of other languages. They count only where commas set them off. */
const FILLER =
  '(?:ähm?|äh|naja|halt|euh|alors|voilà|bueno|pues|o sea|allora|cioè|então|né|yaar|matlab|yani|etto)'
/**
 * Takes a whole run of fillers at once and leaves one comma: "my notes, alors, from today" becomes
 * "my notes, from today".
 */
const MID_FILLER_RE = new RegExp(`,(?:\\s*${FILLER}\\s*,)+`, 'gi')
const LEAD_FILLER_RE =
  /^(?:(?:ähm?|naja|euh|alors|bueno|pues|o sea|allora|cioè|então|yaar|yani|etto)\s*,\s*)+/i
const TRAIL_FILLER_RE = /,\s*(?:naja|euh|voilà|quoi|pues|né|yaar|yani)(?=[.!?]*$)/i

const ACRONYM_RE = /^[A-Z][A-Z\d]{1,2}$/
/**
 * Ordinary words that also fit the acronym pattern. Without this list, "AND" would keep its
 * capitals as "API" does.
 */
const SHORT_WORDS = new Set(
  `ON AND THE ME TO IN OF IS IT AT OR BUT FOR YOU MY DO GO UP SO NO IF AN AS BE BY WE HE SHE HIM HER OUR US ALL ANY
  CAN NOT NOW OUT GET SET RUN HOW WHY WHO ITS HAS HAD WAS ARE DID`.split(/\s+/),
)
/** "Up the volume", "up a notch" and "up the budget to 500" are whole asks, but "up the sound settings" is not. */
const LOST_VERB_RE =
  /^up\s+(?:an?|the|my)\b(?!\s+(?:\w+\s+)?(?:volume|sound|brightness|contrast|speed|size|notch|bit|little|level|lot)\b(?! (?:app|chart|controls?|editor|menu|mixer|options|page|panel|recorder|settings?|slider|test|window)\b)|\s+(?:[a-z]+\s+){1,3}(?:by|to) [$€£]?\d)/i
/** In "the difference between a and an", the words themselves are meant. */
const DANGLING_RE =
  /(?<!\S)(?<!\bbetween )(the|an?|my)\s+(?=(?:and|then|but|or)\b)(?!\w+\s+(?:the|an?|my)[.!?]*$)/gi

/**
 * The second test rules out text without letter case, such as digits.
 */
const isCapitals = (text: string) => text === text.toUpperCase() && text !== text.toLowerCase()

/**
 * Needs four words of two or more letters, at least half of them in capitals, and two capitalised
 * ones of four or more letters. A few acronyms in a normal sentence therefore do not count.
 */
function isCapsLock(tokens: string[]): boolean {
  const words = tokens.filter((token) => /\p{L}{2}/u.test(token))
  const capitals = words.filter(isCapitals)
  const long = capitals.filter((word) => word.replace(/\P{L}/gu, '').length >= 4)
  return words.length >= 4 && capitals.length * 2 >= words.length && long.length >= 2
}

function withoutCapsLock(tokens: string[], context: TranscriptContext): string {
  const spellings = new Map(namesKnown(context).map((name) => [name.toLowerCase(), name]))
  const rewrite = (token: string, at: number) => {
    const word = splitWord(token)
    if (!word) return token
    const { lead, core, possessive, trail } = word
    const lower = core.toLowerCase()
    const isMixed = core !== lower && !isCapitals(core)
    const isAcronym = ACRONYM_RE.test(core) && !SHORT_WORDS.has(core)
    const plain = at === 0 ? sentenceCase(lower) : lower
    // Mixed case is kept first, so "iPhone" survives. Then a known name gives its spelling
    // ("SAFARI" becomes "Safari"), and only then do acronyms keep their capitals. Tokens are
    // single words, so names of several words do not match.
    const written = isMixed ? core : (spellings.get(lower) ?? (isAcronym ? core : plain))
    return lead + written + possessive.toLowerCase() + trail
  }
  return tokens.map(rewrite).join(' ')
}

/** Tidies fillers, caps lock, a lost first verb and a determiner without a noun. */
export function shapeTranscript(transcript: string, context: TranscriptContext): Grounded {
  let text = transcript.trim()
  const corrections: GroundingCorrection[] = []
  // The default for the old text is read at the call, before the new one replaces it.
  function take(next: string, reason: string, from = text, to = next) {
    if (next === text) return
    corrections.push({ from, to, reason })
    text = next
  }
  const firstWords = (of: string, count: number) => wordsOf(of).slice(0, count).join(' ')

  const unfilled = text.replace(MID_FILLER_RE, ',').replace(LEAD_FILLER_RE, '').replace(TRAIL_FILLER_RE, '')
  // If fewer than two words would remain, the fillers stay: "euh, ok" is left as it is.
  if (wordCount(unfilled) >= 2) take(unfilled.replace(/^,/, '').trim(), 'code-switch fillers dropped')

  const wasCapsLock = isCapsLock(wordsOf(text))
  if (wasCapsLock) take(withoutCapsLock(wordsOf(text), context), 'caps-lock transcript in sentence case')

  if (LOST_VERB_RE.test(text)) {
    const opened = `Open up${text.slice(2)}`
    // Three old words against four new ones cover the same stretch: "up the sound" becomes "Open
    // up the sound".
    take(opened, 'head verb lost before a particle', firstWords(text, 3), firstWords(opened, 4))
  }

  // "Option A or B" names a letter. Caps lock hides the difference.
  const isLetter = (word: string) => word === 'A' || (wasCapsLock && word === 'a')
  // "Open the and check mail" loses "the", while "option A or B" keeps its letter.
  const trimmed = text.replace(DANGLING_RE, (spoken, word) => (isLetter(word) ? spoken : ''))
  take(trimmed, 'dangling determiner dropped')
  return { text, corrections }
}
