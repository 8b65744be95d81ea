import { isTaskLike } from '../../../../shared/asks/ask-shapes.ts'
import { imperativeOf } from '../../../../shared/asks/imperative.ts'
import type { CoachAction } from '../../../../shared/overlay/step-card.ts'
import { readReply } from '../../../../shared/replies/read-reply.ts'
import { isInterruptWord } from '../../../../shared/replies/short-lines.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'

/** The ask of the island's Done action. It reads as "next". */
export const COACH_DID_IT = 'I did it, next step'

const whole = (words: RegExp) =>
  phrase`^(?:(?:ok(?:ay)?|alright|great|cool|perfect|thanks|thank you|yes|yeah|um+|hmm+|jarn)[,.]? )*${words}(?:,? (?:please|thanks|thank you))?[.!?]*$`

const ADVANCE_RE = whole(phrase`
  (?:(?:I )?(?:did it|did that|got it|done)[,.]? )?(?:(?:and )?(?:what's )?next(?: one| step| stop)?|
  (?:let's )?(?:go on|continue|keep going|move on|carry on)|proceed|(?:and )?(?:then(?: what)?|what(?: do I do)? next))|
  (?:I |I've |I have )?(?:already )?(?:did|done|got|clicked|pressed) (?:it|that|this)|(?:it|that) worked|
  (?:I'm|I am) (?:there|in)|it's (?:open|done)|already (?:done|open)|go ahead|let's go|sounds good|
  (?:all )?done|clicked|finished|(?:I'm )?ready|ok(?:ay)?|alright|yes|yeah|yep|yup|sure`)
const BACK_RE = whole(phrase`
  (?:(?:can|could) (?:you|we) )?(?:go )?back(?: one| a step| one step)?|one step back|(?:the )?previous(?: one| step| stop)?`)
const SKIP_RE = whole(phrase`skip(?: (?:it|this|that)(?: one| step| stop)?)?`)
const DONE_RE = whole(phrase`
  (?:I'm|I am|we're) (?:all )?(?:done|finished)|that's (?:enough|all)(?: for (?:now|today))?|enough|(?:good)?bye|exit|close|not now|no thanks|
  (?:I(?:'ll| will| can)? )?(?:got|take) it from here|stop (?:guiding|showing) me|
  (?:stop|end|exit|quit|close|cancel) (?:the |this )?(?:tour|walkthrough|guide)`)

const MOMENT = phrase`(?:a|one(?: more)?|just a) (?:second|sec|minute|min|moment)`
const WAIT_RE = whole(phrase`
  (?:wait|hold on|hang on)(?: ${MOMENT})?|(?:I (?:can )?)?(?:see|found) (?:it|that)|it's there|(?:give me |just )?${MOMENT}|no|nope|pause|
  (?:(?:can you )?slow down|(?:(?:you're|that's) )?(?:going )?too fast|not so fast)(?: a (?:bit|little))?|
  (?:I'm )?(?:not (?:yet|(?:done|ready|there)(?: yet)?)|almost(?: (?:done|ready|there))?|(?:still )?(?:looking|trying)(?: for (?:it|that|this))?)|
  (?:it's )?(?:still )?loading|let me (?:try|do)(?: (?:it|that|this))?(?: myself)?|
  (?:oh,? )?(?:thanks|thank you|cool|nice|great|perfect|wow|interesting|I see|aha|hmm+)`)

/** An interrupt without any of these, such as "no, wait", only asks for time. */
const ENDS_RE = phrase`\b(?:stop|cancel|abort|quit|never ?mind|forget|enough)\b`

const AGAIN_RE = whole(phrase`
  (?:(?:say|show me|tell me) )?(?:it |this |that )?again|repeat(?: it| that| this)?|resume|sorry|pardon|huh|what|where|
  which(?: one| button)?|what did you (?:just )?say|(?:where|what)(?:'s| is| does) (?:it|this|that)(?: do| mean| for)?`)

const LEAD = phrase`^(?:(?:ok(?:ay)?|hmm+|um+|oh|w?h?oops|wait|but|no|and|so|sorry)[,.!]? )*`
const CONTROL = phrase`(?:one|button|menu|icon|tab|link|field|box|window|thing)s?`
const IT = phrase`(?:it|this|that|these|those|them)`
const STEP_VERB = phrase`(?:do|click|press|tap|choose|select|pick|type|enter|write|fill|put|leave|keep|sign|log)`
const REPORT_RE = phrase`
  ${LEAD}(?:I (?:can't|cannot|couldn't|don't|do not|didn't|already|accidentally|only see|see|found|get an?|got an?|
  clicked|pressed|opened|closed|chose|selected|typed|entered|ended up)\b|I'm (?:stuck|lost|not sure)|
  (?:it|that|this)(?:'s (?:not|gone)| (?:says|shows|asks|wants|opened|closed|changed|looks|is not|isn't|wasn't|didn't|doesn't|won't|
  failed|disappeared|is gone))|(?:(?:it|that|this)(?:'s| is| was) )?(?:the )?wrong (?:place|page|${CONTROL})\b|w?h?oops[.!]*$|
  there(?:'s| is| are) (?:no|an?)\b|nothing happen|
  (?:a|another) (?:new )?(?:window|dialog|message|page|menu|pop-?up)\b(?! (?:to|for|from|about)\b))`
const QUESTION_RE = phrase`
  ${LEAD}(?:(?:where|what|why|how|huh|help|help me|sorry|now|like ${IT}|(?:the|this|that) (?:\S+ ){0,2}${CONTROL})[.!?]*$|
  where(?:'s| is| are) (?:it|this|that|they|the)\b|where (?:exactly|(?:do|should) I ${STEP_VERB})\b|
  where do I (?:find|go|see)(?: (?:${IT}|the)\b|(?: now| next| from here)?[.!?]*$)|
  which (?:one|button|menu|icon|tab)|what now|now what|what do you mean|
  what (?:do|should) I (?:do(?: now| here| next| with ${IT})?[.!?]*$|(?!do\b)${STEP_VERB}\b)|
  what(?:'s| is| does| do| are) ${IT}(?: ${CONTROL})?(?: (?:do|mean|for))?[.!?]*$|
  why (?:do|should) I(?: (?:have|need) to)?(?: ${STEP_VERB}\b|(?: need ${IT})?[.!?]*$)|
  how do I (?:(?:do|find|open|get) ${IT}(?: ${CONTROL})?|(?:get|go) back(?: (?:there|here))?)[.!?]*$|
  (?:do|should) I (?:also )?(?:(?:have|need) (?:to|${IT})|${STEP_VERB})\b|
  (?:is|was) ${IT} (?:the (?:\S+ ){0,2}${CONTROL}|right|correct|ok|okay|safe|normal)\b)`
/** What the learner may ask of the guide itself. */
const GUIDE_VERB_RE = phrase`^(?:show|highlight|repeat|skip|try|go|look|check|scroll)\b`

/** Whether a remark goes on with something else to do, as in "I found a typo, fix it". */
const addsTask = (line: string): boolean =>
  line
    .split(/[,.;!?] | and /)
    .slice(1)
    .some((clause) => isTaskLike(clause) && !GUIDE_VERB_RE.test(imperativeOf(clause)))

/** The guide goes on waiting for the learner. */
export function asksToWait(text: string): boolean {
  const line = text.trim()
  return WAIT_RE.test(line) || readReply(line) === 'wait' || (isInterruptWord(line) && !ENDS_RE.test(line))
}

/** Whether the words ask for the same stop once more. Its card says where the control is and what it does. */
export const asksAgain = (text: string): boolean => AGAIN_RE.test(text.trim())

export function coachActionOf(text: string): CoachAction | null {
  const line = text.trim()
  if (ADVANCE_RE.test(line) || SKIP_RE.test(line)) return 'next'
  if (BACK_RE.test(line)) return 'back'
  return DONE_RE.test(line) || (isInterruptWord(line) && !asksToWait(line)) ? 'close' : null
}

/** Whether the learner speaks of the step, as in "I can't find it", or wants another than the next one. */
export function isLearnerRemark(text: string): boolean {
  const line = text.trim()
  if (SKIP_RE.test(line) || BACK_RE.test(line)) return true
  if (ADVANCE_RE.test(line) || asksToWait(line)) return false
  return asksAgain(line) || ((REPORT_RE.test(line) || QUESTION_RE.test(line)) && !addsTask(line))
}
