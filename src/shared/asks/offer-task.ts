import { oneLine } from '../util/one-line.ts'
import { phrase } from '../util/phrase-pattern.ts'
import { trimEndChars } from '../util/trim-chars.ts'
import { hasVerbHead } from './verbs.ts'

const OFFER_LEAD_RE = phrase`
  ^(?:(?:ok(?:ay)?|so|or|and|but|if you (?:want|like),?|if you'd like,?),? )?
  (?:(?:do you )?(?:want|need) me to|would you like me to|(?:should|shall|can|may) I|I (?:can|could)|(?:I'm )?happy to)\s
  (?:also )?`

/** Splits one line after each ".", "?" and "!". Abbreviations are not known. */
export const splitAtSentenceMarks = (line: string): string[] => line.split(/(?<=[.?!]) /).filter(Boolean)

/** Returns the task that an offer proposes: "Want me to open it for you?" gives "open it". */
export function offerTaskOf(offer: string): string | null {
  const sentence = splitAtSentenceMarks(oneLine(offer)).find((said) => OFFER_LEAD_RE.test(said))
  if (!sentence) return null
  const offered = sentence
    .replace(OFFER_LEAD_RE, '')
    .replace(/ for you\b/i, '')
    .replace(/[, ]if (?:that|you|it)\b.*$/i, '')
  const task = trimEndChars(offered, ' ?.!,;:')
    .replace(/^go ahead and /i, '')
    .replace(/,? (?:too|as well|also|next|now|then|afterwards?)$/i, '')
  return hasVerbHead(task) ? task : null
}
