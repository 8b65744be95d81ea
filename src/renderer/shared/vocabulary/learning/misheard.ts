/*
 * Finds which heard phrase a user's correction replaces, and refuses pairs that look like a change
 * of mind. A pair comes either from explicit wording, read against the previous transcript, or
 * from comparing a transcript with the text that was sent. Both ways end in pairOf, which wants a
 * usable heard phrase, a term worth learning and a likeness between the two. Nothing is stored
 * here, and null means there is nothing to learn.
 */
import { distance } from 'fastest-levenshtein'
import type { VocabPair } from '../../../../shared/memory/item.ts'
import { escapeRegExp, wholeWords } from '../../../../shared/util/phrase-pattern.ts'
import { HEARD_PHRASE_RE } from '../terms/learned.ts'
import { looksNonDictionary } from '../terms/non-dictionary.ts'
import { isAskWord, isCommonWord, normKey, tokensOf } from '../words.ts'

const OPENING = String.raw`^(?:no+[,.!]?\s+)?`
const QUOTE = `["'“”‘’]`
const MEANT = `${QUOTE}?([^"'“”‘’.?!]{2,60})${QUOTE}?[.!?]*$`
/**
 * X and Y are parted by a comma or semicolon, with or without "but", or by "but" alone. X cannot
 * contain a comma, so in "not post hog, PostHog2" it ends at "post hog".
 */
const NOT_X_Y_RE = new RegExp(
  String.raw`${OPENING}not\s+${QUOTE}?([^"'“”‘’,]{2,40}?)${QUOTE}?\s*(?:[,;]\s*(?:but\s+)?|\sbut\s+)${MEANT}`,
  'i',
)
const SAID_RE = new RegExp(
  String.raw`${OPENING}(?:i said|i meant|it['’]?s spel(?:led|t)|that['’]?s spelled)\s+${MEANT}`,
  'i',
)

const longWordsOf = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{N}]{3,}/gu) ?? []

/** Every pair of adjacent words, then every word. */
export function spansOf(text: string): string[] {
  const words = tokensOf(text)
  return [...words.slice(1).map((word, at) => `${words[at]} ${word}`), ...words]
}

/**
 * A longer phrase, a phrase of ask words alone, or one with a slash, backslash or at sign is not
 * taken as misheard.
 */
function usableHeard(span: string): boolean {
  const words = tokensOf(span)
  return (
    words.length <= 2 &&
    !words.every(isAskWord) &&
    HEARD_PHRASE_RE.test(words.join(' ')) &&
    !/[/@\\]/.test(span)
  )
}

function learnableTerm(term: string, { sentenceStart = false } = {}): boolean {
  const words = tokensOf(term)
  const together = words.join('')
  const isName = !words.some(isCommonWord) && !words.every(isAskWord)
  if (words.length > 5 || !isName || together.length < 2 || !/[A-Za-z]/.test(together)) return false
  // Joining the words turns "Apple Pay" into "ApplePay", whose inner capital passes this check
  // even at the start of a sentence.
  if ([together, ...words].some(looksNonDictionary)) return true
  // At the start of a sentence a capital says nothing.
  return !sentenceStart && together.length >= 3 && words.every((word) => /^[A-Z][A-Za-z\d'-]*$/.test(word))
}

function plausibleMishear(heard: string, meant: string): boolean {
  const [a, b] = [normKey(heard), normKey(meant)]
  // A term that contains the heard phrase as whole words is refused, since replacing the phrase
  // would leave it in the text again.
  if (!a || !b || a === b || wholeWords(heard).test(meant)) return false
  const [heardDigits, meantDigits] = [a.replace(/\D/g, ''), b.replace(/\D/g, '')]
  // "I meant 5 pm" changes the time. It does not say that "4 pm" was misheard.
  if (heardDigits && meantDigits && heardDigits !== meantDigits) return false
  // The limit shrinks with short words. "albut" and "albert" are 2 edits apart and pass with a
  // limit of 2; "neve" and "niamh" are 4 apart and need the looser test below.
  const isClose = distance(a, b) <= Math.min(2, a.length / 2, b.length / 2)
  // With an ask word in the heard phrase, closeness alone decides, because a shared first letter
  // would link too many ordinary words.
  if (isClose || tokensOf(heard).some(isAskWord)) return isClose
  const meantWords = longWordsOf(meant)
  return a[0] === b[0] || longWordsOf(heard).some((word) => meantWords.includes(word))
}

const pairOf = (heard: string, meant: string, sentenceStart = false): VocabPair | null =>
  usableHeard(heard) && learnableTerm(meant, { sentenceStart }) && plausibleMishear(heard, meant)
    ? { heard, meant }
    : null

/** Returns the one or two words in which a sent text differs from the transcript, when they were misheard. */
export function replacedSpan(transcript: string, sent: string): VocabPair | null {
  const [heard, meant] = [tokensOf(transcript), tokensOf(sent)]
  const shorter = Math.min(heard.length, meant.length)
  const isSameAt = (at: number) => heard.at(at)!.toLowerCase() === meant.at(at)!.toLowerCase()
  let start = 0
  while (start < shorter && isSameAt(start)) start++
  let end = 0
  // The bound keeps the common ending from overlapping the common beginning. For "call neve now"
  // and "call Niamh now", start and end are both 1, which leaves "neve" and "Niamh".
  while (start + end < shorter && isSameAt(-1 - end)) end++
  const middles = [heard, meant].map((words) => words.slice(start, words.length - end))
  // An empty middle means that words were only added or removed, or that only the case changed, so
  // nothing was replaced.
  if (middles.some(({ length }) => length < 1 || length > 2)) return null
  return pairOf(middles[0]!.join(' '), middles[1]!.join(' '), start === 0)
}

/** The span of the transcript that is most likely a mishearing of the term. */
function misheardSpanIn(transcript: string, meant: string): string | undefined {
  const spans = spansOf(transcript)
  // The term was already heard correctly, so no other span is blamed for it.
  if (spans.some((span) => normKey(span) === normKey(meant))) return undefined
  // A shared long word outweighs any closeness, which adds at most 1. For "Apple Pay", the span
  // "apple bay" scores 2 + 1/2 = 2.5.
  const score = (span: string) =>
    (longWordsOf(span).some((word) => meant.toLowerCase().includes(word)) ? 2 : 0) +
    1 / (1 + distance(normKey(span), normKey(meant)))
  return spans.filter((span) => pairOf(span, meant)).sort((a, b) => score(b) - score(a))[0]
}

/**
 * Looks at the wording alone, so it can be true where explicitCorrection finds nothing in the
 * transcript to pair.
 */
export const isExplicitCorrection = (text: string): boolean => NOT_X_Y_RE.test(text) || SAID_RE.test(text)

/** Reads "not X but Y" and "I said Y" against the transcript before them. */
export function explicitCorrection(said: string, previous: string): VocabPair | null {
  const [, heard, instead] = NOT_X_Y_RE.exec(said.trim()) ?? []
  if (heard && instead) {
    // Spaces also match hyphens, so "post hog" is found in "post-hog". Escaping comes first, or it
    // would escape the inserted pattern too.
    const phrase = escapeRegExp(heard.trim()).replace(/\s+/g, '[\\s-]+')
    const wasHeard = new RegExp(`(?<!\\w)${phrase}(?!\\w)`, 'i').test(previous)
    // A named phrase that was not heard ends the search here, without trying another span.
    return wasHeard ? pairOf(heard.trim(), instead.trim()) : null
  }
  const meant = SAID_RE.exec(said.trim())?.[1]?.trim()
  const span = meant && misheardSpanIn(previous, meant)
  return span ? { heard: span, meant } : null
}
