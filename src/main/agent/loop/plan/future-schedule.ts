import { phrase } from '../../../../shared/util/phrase-pattern.ts'

const NUMBER = phrase`(?:(?:twenty|thirty|forty|fifty)[ -])?
  (?:one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|fifteen|twenty|thirty|forty|fifty|sixty|ninety)`
const FUTURE_CUE = phrase`\b(?:
  tomorrow|tonight|later|remind me|whenever|each time
  |(?:every|each|next) (?:day|morning|evening|night|hour|week|weekday|month|time|[a-z]{3,6}day)
  |on (?:mon|tues|wednes|thurs|fri|satur|sun)days?
  |at (?:noon|midnight|lunch(?:time)?|\d{1,2}(?::\d\d)?(?: ?[ap]m)?|(?:(?:half past|quarter (?:past|to)) )?${NUMBER}(?! (?:percent|of)\b))
  |after (?:breakfast|lunch|dinner|work|the|my)|in a (?:bit|while)|at the end of
  |(?:as soon as|once|when) (?:I|he|she|they|we|the|my|[a-z]+ (?:calls|comes|leaves|arrives|writes|answers|replies))
  |in (?:an?|half an|a quarter of an|a few|a couple(?: of)?|\d+|${NUMBER}) (?:sec(?:ond)?s?|min(?:ute)?s?|hours?|days?)
)\b`

/** Whether the ask is for a later time, so that nothing may be done for it at once. */
export const hasFutureScheduleCue = (said: string): boolean => FUTURE_CUE.test(said)
