import { oneLine } from '../util/one-line.ts'
import { phrase } from '../util/phrase-pattern.ts'
import { trimEndChars } from '../util/trim-chars.ts'

/** What separates a lead-in from the rest. A point before a digit or a name is part of the rest: ".5", ".env". */
export const LEAD_GAP = phrase`(?:[\s,!:;…—]|\.(?!\w)|-+(?=\s))+`

const FILLER = phrase`
  hey|ok(?:ay)?|alright|all right|so(?! (?:far|many|much)\b)|well(?! (?:done|known)\b)|oh|yo|and|now|please|jarn|
  u+m+|u+h+m*|erm?|hm+|(?:hi|hello)(?=[,!.]| jarn\b)|(?:right|like|listen|look|cool|great|anyway)(?=[,.!])`

export const LEAD_FILLER_RE = phrase`^\s*(?:${FILLER}(?:${LEAD_GAP}|$)){0,12}`

/** Removes leading words such as "hey Jarn", "okay so" and "um". */
export const stripLeadFiller = (text: string): string => text.replace(LEAD_FILLER_RE, '')

const DECLINE_RE = phrase`^(?:no|nope|nah)[\s,.!]*(?:more|thanks?|need|way|worries|problem|not|never|nothing|don't|stop)\b`
const BRACKET_TAGS_RE = /^(?:\[[^\]]{1,40}\]\s*)+/
/** The sign of "-5" and the point of ".env" stay. */
const LEADING_MARKS_RE = /^(?:[\s,!?:;]|\.(?!\w)|-(?!\d))+/

/** Removes leading bracket tags and filler from an ask that is about to be routed. */
export function stripRoutingFiller(text: string): string {
  const trimmed = text.trim()
  if (DECLINE_RE.test(trimmed)) return trimmed
  let rest = trimmed
  for (let pass = 0; pass < 3; pass++)
    rest = stripLeadFiller(rest.replace(BRACKET_TAGS_RE, '')).replace(LEADING_MARKS_RE, '')
  return /[\p{L}\p{N}]/u.test(rest) ? rest : trimmed
}

const REQUEST_WORDS_RES = [
  /^(?:hey|hi|yo(?!.yo)|ok|okay|so|oh|alright|u+m+|u+h+|erm|hm+)\b[ ,]*/i,
  /^jarn\b[ ,]*/i,
  /^(?:can|could|would|will) you +/i,
  /^(?:please|just) +/i,
  /^(?:i want you to|i need you to|i'd like you to|go ahead and) +/i,
  // Without the comma, the thanks may be what is to be said: "write thank you".
  /(?:,? (?:please|pls|plz|real quick)|(?:,| please| pls) (?:thanks|thank you))$/i,
]

/**
 * Returns an ask as one line with straight quotes, without its closing marks and the words that only make it a request.
 * Unlike `imperativeOf`, it leaves a question a question.
 */
export function stripRequestWords(ask: string): string {
  let text = trimEndChars(oneLine(ask).replace(/[‘’]/g, "'").replace(/[“”]/g, '"'), ' .!?')
  for (let pass = 0; pass < 4; pass++)
    text = REQUEST_WORDS_RES.reduce((rest, words) => rest.replace(words, ''), text)
  return text
}
