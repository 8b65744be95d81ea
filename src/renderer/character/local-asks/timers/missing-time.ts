import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { parseTimerAsk, plainAsk } from './ask.ts'

const TIMER_RE = phrase`^(?:timer|(?:set|start) (?:an? |the |my )?(?:new )?(?:\w+ )?timer(?: for (?:the |my )?[a-z]+(?: [a-z]+)?)?)$`
const REMINDER_RE = phrase`^(?:remind me|(?:set|add|create) a reminder) to (?<title>.+)$`
/** A title with one of these may name a time in words that `parseTimerAsk` does not know. */
const MAY_NAME_TIME_RE = phrase`
  \d|\b(?:\w*day|tonight|tomorrow|morning|afternoon|evening|night|noon|midnight|breakfast|lunch|dinner|work|weekend|
  week|month|year|hours?|minutes?|later|soon|again|when|whenever|while|after|before|until|till|by|every|each|once|if|then|next|
  january|february|march|april|may|june|july|august|september|october|november|december)\b`

export interface MissingTime {
  question: string
  /** Returns the whole ask, or nothing when the reply names no time. */
  completedBy(reply: string): string | undefined
}

/** Reads an ask for a timer without its length, or for a reminder without its time. */
export function missingTimeOf(said: string): MissingTime | null {
  const ask = plainAsk(said)
  const title = REMINDER_RE.exec(ask)?.groups?.title
  const isReminder = title !== undefined && !MAY_NAME_TIME_RE.test(title)
  if (!isReminder && !TIMER_RE.test(ask)) return null
  return {
    question: isReminder ? 'When should I remind you?' : 'For how long?',
    completedBy(reply) {
      const time = plainAsk(reply)
      return [time, `at ${time}`, `in ${time}`, `for ${time}`, `for ${time} minutes`]
        .map((words) => `${ask} ${words}`)
        .find((whole) => parseTimerAsk(whole) !== null)
    },
  }
}
