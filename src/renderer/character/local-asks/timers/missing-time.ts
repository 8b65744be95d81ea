import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { parseTimerAsk, plainAsk } from './ask.ts'
import { DURATION, NUM } from './duration.ts'
import { DAY, HOUR, WHEN } from './when.ts'

const TIMER_RE = phrase`^(?:timer|(?:set|start) (?:an? |the |my )?(?:new )?(?:\w+ )?timer(?: for (?:the |my )?[a-z]+(?: [a-z]+)?)?)$`
const REMINDER_RE = phrase`^(?:remind me|(?:set|add|create) a reminder) to .+$`
/** An ask with one of these may name a time in words that `parseTimerAsk` does not know. */
const MAY_NAME_TIME_RE = phrase`
  \d|\bat (?:half|${HOUR})\b|\bon the \w+(?:st|nd|rd|th)\b|
  \b(?:\w*days?|\w+time|tonight|tomorrow|tmr?w|mornings?|afternoons?|evenings?|nights?|noon|midnight|breakfast|lunch|dinner|
  work|weekends?|week|month|year|christmas|easter|hours?|minutes?|bit|later|soon|again|when|whenever|while|after|before|until|till|
  by|every|each|once|if|then|next|hourly|daily|nightly|weekly|monthly|yearly|regularly|often|
  january|february|march|april|may|june|july|august|september|october|november|december)\b`

const LENGTH_RE = phrase`^(?:for )?(?:${DURATION}|${NUM})(?: for .+)?$`
const DUE_RE = phrase`^(?:${WHEN}|(?:at )?${HOUR}(?: ${DAY})?|(?:in )?${DURATION})$`
/** Words such as "after lunch" and "next week", which only the agent loop can place. */
const VAGUE_TIME_RE = phrase`
  ^(?:later(?: today)?|soon|next (?:week|month|year)|in a (?:bit|while)|on the \w+(?:st|nd|rd|th)(?: of \w+)?|
  (?:after|before|by|at)(?! (?:that|this|the way)\b)(?: \S+){1,2}|(?:as soon as|once|when(?:ever)?) I(?: \S+){1,4})$`

export interface MissingTime {
  question: string
  /** Returns the whole ask, or nothing when the reply is an ask of its own. */
  completedBy(reply: string): string | undefined
}

/** Reads an ask for a timer without its length, or for a reminder without its time. */
export function missingTimeOf(said: string): MissingTime | null {
  const ask = plainAsk(said)
  const isReminder = REMINDER_RE.test(ask)
  if (!(isReminder || TIMER_RE.test(ask)) || MAY_NAME_TIME_RE.test(ask)) return null
  return {
    question: isReminder ? 'When should I remind you?' : 'For how long?',
    completedBy(reply) {
      const time = plainAsk(reply)
      const isExact = (isReminder ? DUE_RE : LENGTH_RE).test(time)
      if (!isExact && !VAGUE_TIME_RE.test(time)) return undefined
      const wholes = ['', 'at ', 'in ', 'for '].map((link) => `${ask} ${link}${time}`)
      const isRead = (whole: string) => isExact && parseTimerAsk(whole) !== null
      return [...wholes, `${ask} for ${time} minutes`].find(isRead) ?? wholes[0]
    },
  }
}
