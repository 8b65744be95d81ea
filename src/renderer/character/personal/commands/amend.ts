import { hasVerbHead } from '../../../../shared/asks/verbs.ts'
import { withoutDates } from '../../../../shared/memory/dated-text.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'

const LEAD_RE = phrase`^(?:(?:actually|no|nope|sorry|wait|oops|correction|i meant?|make (?:that|it)|rather),? )+
  (?:(?:it's|it is|that's|i meant?|make (?:that|it)),? )?(?:(?:on|at|in) )?(?:the )?`
const MONTH = phrase`(?:january|february|march|april|may|june|july|august|september|october|november|december)`
const NUMBER = phrase`\d[\d.,:]*(?: ?(?:am|pm)\b)?`
const ORDINAL = phrase`\d{1,2}(?:st|nd|rd|th)\b`
const DATE = phrase`(?:${MONTH} \d{1,2}(?:st|nd|rd|th)?\b|\d{1,2}(?:st|nd|rd|th)? (?:of )?${MONTH}\b)`
const WEEKDAY = phrase`(?:mon|tues|wednes|thurs|fri|satur|sun)days?\b`

/** What a reply can name, and what it can replace in a note, the best first. */
const KINDS: [value: RegExp, ...replaced: RegExp[]][] = [
  [WEEKDAY, WEEKDAY],
  [MONTH, MONTH],
  [DATE, DATE, ORDINAL],
  [ORDINAL, ORDINAL, NUMBER],
  [NUMBER, NUMBER],
]
const NAMES = /\p{Lu}[\p{L}.'’-]*(?: \p{Lu}[\p{L}.'’-]*)*/u
/** Speech recognition writes capitals after a pause, as in "No. Wait" and "Sorry, Jarn". */
const NO_NAME_RE = phrase`^(?:.|jarn|cancel|forget|hold|never|nothing|ok|okay|please|right|sorry|stop|sure|thanks?|that|this|wait|what|why|yes)\b`
const ENDS_IN_NAME_RE = new RegExp(`(?<= (?:is|called|named|at|in|with) )${NAMES.source}$`, 'u')

const isWhole = (pattern: RegExp, text: string) =>
  new RegExp(`^(?:${pattern.source})$`, pattern.flags).test(text)

/** Replaces the only value of its kind: for "Lunch is on the 3rd" and "no, the 4th" returns "Lunch is on the 4th". */
export function amendedNote(dated: string, reply: string): string | null {
  const said = trimEndChars(reply.trim(), '.!')
  const value = said.replace(LEAD_RE, '')
  if (value === said) return null
  const note = withoutDates(dated)
  const kind = KINDS.find(([pattern]) => isWhole(pattern, value))
  if (!kind) {
    const isCommand = value.includes(' ') && hasVerbHead(value)
    const isName = isWhole(NAMES, value) && !NO_NAME_RE.test(value) && !isCommand
    return isName && ENDS_IN_NAME_RE.test(note) ? note.replace(ENDS_IN_NAME_RE, value) : null
  }
  for (const replaced of kind.slice(1)) {
    const found = [...note.matchAll(new RegExp(`(?<![\\w.:])${replaced.source}`, 'gi'))]
    if (found.length === 1) return note.replace(found[0]![0], value)
    if (found.length > 1) return null
  }
  return null
}
