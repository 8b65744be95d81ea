import { phrase } from '../../../../shared/util/phrase-pattern.ts'

const NUMBER = phrase`(?:(?:twenty|thirty|forty|fifty)[ -])?
  (?:one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|fifteen|twenty|thirty|forty|fifty|sixty|ninety)`
const FUTURE_CUE = phrase`\b(?:
  tomorrow|tonight|later|remind me|whenever|each time
  |(?:every|each|next) (?:day|morning|evening|night|hour|week|weekday|month|time|[a-z]{3,6}day)
  |on (?:mon|tues|wednes|thurs|fri|satur|sun)days?
  |at (?:noon|midnight|lunch(?:time)?|\d{1,2}(?::\d\d)?(?: ?[ap]m)?|(?:(?:half past|quarter (?:past|to)) )?${NUMBER}(?! (?:percent|of)\b))
  |after (?:breakfast|lunch|dinner|work)|when I (?:get|leave|arrive|come)
  |in (?:an?|half an|a quarter of an|a few|a couple(?: of)?|\d+|${NUMBER}) (?:sec(?:ond)?s?|min(?:ute)?s?|hours?|days?)
)\b`
const EVENT_CUE = phrase`\b(?:
  after (?:the|my)|in a (?:bit|while)|at the end of (?:(?:the|this|my) )?(?:day|week|month|year|meeting|call|lesson|class|shift|song|episode)
  |(?:as soon as|once|when) (?:I|he|she|they|we|the|my|[a-z]+ (?:calls|comes|leaves|arrives|writes|answers|replies))
)\b`
/** "How old was Mozart when he died", "look up when the film starts" and "play When We Were Young" wait for no event. */
const NAMES_EVENT = phrase`
  ^(?:(?:please|(?:can|could) you) )*(?:what|who|whose|which|where|why|how(?! about\b)|is|are|was|were|did|does|do (?:you|I|we|they|the|my)|
  look up|find|google|search|explain|translate|define|spell|(?:tell|show) me (?:about|how|what|where|which|who|why)|
  (?:check|play) (?:when|after))\b`

/** Whether the ask is for a later time, so that nothing may be done for it at once. */
export const hasFutureScheduleCue = (said: string): boolean =>
  FUTURE_CUE.test(said) || (EVENT_CUE.test(said) && !NAMES_EVENT.test(said.trim()))
