import { DURATION, NUM, parseDuration } from '../../../../shared/asks/times/duration.ts'
import { DAY, HOUR, WHEN } from '../../../../shared/asks/times/when.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { parseTimerAsk, plainAsk } from './ask.ts'

const TIMER_RE = phrase`^(?:timer|(?:set|start) (?:an? |the |my )?(?:new )?(?:\w+ )?timer(?: for (?:the |my )?[a-z]+(?: [a-z]+)?)?)$`
/** An ask that ends in a bracket was completed by `completedBy`, and is not asked about again. */
const REMINDER_RE = phrase`^(?:remind me|(?:set|add|create) a reminder) to .+(?<!\))$`
const TIME_WORD = phrase`
  \w*days?|mon|tues?|wed|thurs?|fri|\w+time|tonight|tomorrow|tmr?w|mornings?|afternoons?|evenings?|nights?|noon|midnight|
  breakfast|lunch|dinner|work|weekends?|week|month|year|christmas|easter|hours?|minutes?|bit|now|asap|later|soon|
  when|whenever|while|after|before|until|till|by|every|each|once|if|hourly|daily|nightly|weekly|monthly|yearly|regularly|
  often|january|february|march|april|may|june|july|august|september|october|november|december`
/** An ask with one of these may name a time in words that `parseTimerAsk` does not know. */
const MAY_NAME_TIME_RE = phrase`
  \d|\bat (?:half|${HOUR})\b|\b(?:in|for) (?!an?\b)${NUM}(?: ${NUM})?$|\bon the \w+(?:st|nd|rd|th)\b|\b(?:${TIME_WORD}|again|then|next)\b`

const LENGTH_RE = phrase`^(?:for )?(?:${DURATION}|${NUM})(?: (?:for|to|so|and) .+)?$`
const DUE_RE = phrase`^(?:${WHEN}|(?:at )?${HOUR}(?: ${DAY})?|(?:in )?${DURATION})$`
const HOUR_RE = phrase`^${HOUR}(?: ${DAY})?$`
const REPLY_LEAD_RE = phrase`^(?:(?:make it|let's (?:say|do)|say|maybe|how about) |remind me (?!to |about |of |that ))`
/** "This weekend" and "no, five forty" are times, but "next song", "volume to 50" and "when is lunch" are asks. */
const VAGUE_TIME_RE = phrase`
  ^(?:(?:no|yes|yeah|ok|okay|oh|um|well|actually|let me think|I think|I'd say|probably|not|just|right|straight|roughly|around|
  about|an?|the|this|some|any|next|in|within|on|over|during|for|from|starting|as|little|early|late|first|of|end of|first thing) )*
  (?!one moment|when(?:'s| (?:is|are|was|do|does|did|can|should|will))\b)
  (?:\d|(?:half|at|twice|on the \w+(?:st|nd|rd|th)|(?:this|same|next|any|some) time|${NUM}|${HOUR}|${TIME_WORD})\b)`

export interface MissingTime {
  question: string
  isReminder: boolean
  /** Returns the whole ask, or nothing when the reply is an ask of its own. */
  completedBy(reply: string): string | undefined
}

/** Reads an ask for a timer without its length, or for a reminder without its time. */
export function missingTimeOf(said: string): MissingTime | null {
  const ask = plainAsk(said)
  const isReminder = REMINDER_RE.test(ask)
  if (!(isReminder || TIMER_RE.test(ask)) || MAY_NAME_TIME_RE.test(ask)) return null
  return {
    isReminder,
    question: isReminder ? 'When should I remind you?' : 'For how long?',
    completedBy(reply) {
      const time = plainAsk(reply).replace(REPLY_LEAD_RE, '')
      const isExact = (isReminder ? DUE_RE : LENGTH_RE).test(time)
      // Before the task, of which the title could otherwise take a word, as in "buy it tomorrow".
      const dueLink = HOUR_RE.test(time) ? 'at ' : parseDuration(time) ? 'in ' : ''
      const wholes = isReminder
        ? [ask.replace(' to ', ` ${dueLink}${time} to `)]
        : [...['', 'in ', 'for '].map((link) => `${ask} ${link}${time}`), `${ask} for ${time} minutes`]
      const whole = wholes.find((words) => parseTimerAsk(words))
      if (isExact && whole) return whole
      // The agent loop can place times such as "this weekend" and "five forty".
      return VAGUE_TIME_RE.test(time) ? `${ask} (${time})` : undefined
    },
  }
}
