import { phrase } from '../../../../shared/util/phrase-pattern.ts'

const FUTURE_CUE = phrase`\b(?:
  tomorrow|tonight|later|remind me|whenever|each time
  |(?:every|each|next) (?:day|morning|evening|night|hour|week|weekday|month|time|[a-z]{3,6}day)
  |on (?:mon|tues|wednes|thurs|fri|satur|sun)days?
  |at (?:noon|midnight|\d{1,2}(?::\d\d)?(?: ?[ap]m)?)
  |in (?:an?|half an|a few|\d+|two|three|five|ten|fifteen|twenty|thirty) (?:sec(?:ond)?s?|min(?:ute)?s?|hours?|days?)
)\b`

/** Whether the ask is for a later time, so that nothing may be done for it at once. */
export const hasFutureScheduleCue = (said: string): boolean => FUTURE_CUE.test(said)
