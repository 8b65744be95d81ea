/*
 * Recognises a question about the user's reminders and gives the time it names, if any. The time
 * is taken out first, so the list forms only have to fit the words that remain.
 */
import { phrase } from '../../util/phrase-pattern.ts'
import { type TimeSpan, takeTimeSpan } from './time-span.ts'

export interface ReminderAsk {
  source: 'reminders'
  span?: TimeSpan
}

const REMINDERS = phrase`(?:(?:open|due|current|pending|upcoming) )?reminders?(?: list)?`
const LIST = [
  phrase`^what did i (?:ask|want|tell) you to remind me (?:about|of)$`,
  phrase`^(?:(?:what are|what's|what is|what's on|what is on|what's in|show|show me|list|read|read me|tell me|check|see|view|give me) )?(?:all )?(?:of )?my ${REMINDERS}$`,
  phrase`^(?:do i have|have i got|are there|i have|got)? ?(?:any |an )?${REMINDERS}(?: set| due| left| open| coming up)?$`,
  phrase`^(?:what|which) ${REMINDERS} (?:do i have|have i got|are (?:there|due|open|set)|did i set)(?: set| due| left| coming up)?$`,
  phrase`^how many ${REMINDERS} (?:do i have|have i got|are (?:there|due|open|left))$`,
]

export function readReminderAsk(text: string, now: number): ReminderAsk | null {
  // "Open reminders" is an order, while "any open reminders" is a question.
  if (!/remind|\bdue\b/.test(text) || text.startsWith('open ')) return null
  const { rest, span } = takeTimeSpan(text, now)
  // A "for me" that stood before the time ends the text only now, as in "show my reminders for me
  // tomorrow".
  const isListed = LIST.some((form) => form.test(rest.replace(/ for me$/, '')))
  // "What's due" alone is too vague and gives null; "what's due tomorrow" has a span and counts.
  return isListed || (span && /^what's due$/.test(rest))
    ? { source: 'reminders', ...(span && { span }) }
    : null
}
