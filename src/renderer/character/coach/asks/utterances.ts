import { isTaskLike } from '../../../../shared/asks/ask-shapes.ts'
import { imperativeOf } from '../../../../shared/asks/imperative.ts'
import type { CoachAction } from '../../../../shared/overlay/step-card.ts'
import { plainReply } from '../../../../shared/replies/plain-reply.ts'
import { isInterruptWord } from '../../../../shared/replies/short-lines.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { isDoInsist } from '../../spoken-turns/turn-kinds.ts'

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
/** At a step, "I'm done" means the step. */
const FINISHED_RE = whole(phrase`(?:I'm|I am|we're) (?:all )?(?:done|finished)`)
const DONE_RE = whole(phrase`
  that's (?:enough|all)(?: for (?:now|today))?|enough|(?:good)?bye|exit|close|not now|no thanks|
  (?:I(?:'ll| will| can)? )?(?:got|take) it from here|stop (?:guiding|showing) me|
  (?:stop|end|exit|quit|close|cancel) (?:the |this )?(?:tour|walkthrough|guide)`)

const MOMENT = phrase`(?:a|one(?: more)?|just a) (?:second|sec|minute|min|moment)`
const WAIT_RE = whole(phrase`
  (?:(?:can|could) you )?(?:wait|hold on|hang on)(?: ${MOMENT})?|(?:I (?:can )?)?(?:see|found) (?:it|that)|it's there|(?:give me |just )?${MOMENT}|no|nope|pause|
  (?:(?:can you )?slow down|(?:(?:you're|that's) )?(?:going )?too fast|not so fast)(?: a (?:bit|little))?|
  (?:I'm )?(?:not (?:yet|(?:done|ready|there)(?: yet)?)|almost(?: (?:done|ready|there))?|(?:still )?(?:looking|trying)(?: for (?:it|that|this))?)|
  (?:it's )?(?:still )?loading|let me (?:try|do)(?: (?:it|that|this))?(?: myself)?|
  (?:oh,? )?(?:thanks|thank you|cool|nice|great|perfect|wow|interesting|I see|aha|hmm+)`)

/** An interrupt without any of these, such as "no, wait", only asks for time. */
const ENDS_RE = phrase`\b(?:stop|cancel|abort|quit|never ?mind|forget|enough)\b`

const AGAIN_RE = whole(phrase`
  (?:(?:say|show me|tell me) )?(?:it |this |that )?again|repeat(?: it| that| this)?|resume|sorry|pardon|huh|what|where|
  which(?: one| button)?|what did you (?:just )?say|(?:where|what)(?:'s| is| does) (?:it|this|that)(?: do| mean| for)?`)

/** What the learner may ask of the guide itself. */
const GUIDE_VERB_RE = phrase`^(?:show|highlight|repeat|skip|try|go|look|check|scroll)\b`

/** "Click it for me" is about the step. */
const ABOUT_STEP_RE = phrase`\b(?:it|this|that|these|those|them|here|step|the (?:arrow|button|card|ring))\b`

/** "Save as what?" and "click OK or cancel?", but not "can you open Slack?" */
const ASKS_RE = phrase`^(?!.*\b(?:(?:can|could|will|would) (?:you|we)|please)\b)[^.!;]*\?$`

/** Whether the line, or a part of it, tells Jarn to do something else, as in "I found a typo, fix the report". */
const isOtherCommand = (line: string): boolean =>
  [line, ...line.split(/[,.;!?] | and /)].some(
    (clause) =>
      isTaskLike(clause) && !GUIDE_VERB_RE.test(imperativeOf(clause)) && !ABOUT_STEP_RE.test(clause),
  )

/** The guide goes on waiting for the learner. */
export function asksToWait(text: string): boolean {
  const line = text.trim()
  return WAIT_RE.test(line) || plainReply(line) === 'wait' || (isInterruptWord(line) && !ENDS_RE.test(line))
}

/** Whether the words ask for the same stop once more. Its card says where the control is and what it does. */
export const asksAgain = (text: string): boolean => AGAIN_RE.test(text.trim())

export function coachActionOf(text: string): CoachAction | null {
  const line = text.trim()
  if (ADVANCE_RE.test(line) || SKIP_RE.test(line)) return 'next'
  if (BACK_RE.test(line)) return 'back'
  return FINISHED_RE.test(line) || DONE_RE.test(line) || (isInterruptWord(line) && !asksToWait(line))
    ? 'close'
    : null
}

/**
 * What the learner says during a walkthrough. All but whole commands is a remark, which the model of the next step
 * answers. Returns null for a new ask.
 */
export function readLearner(text: string): 'next' | 'close' | 'wait' | 'remark' | null {
  const line = text.trim()
  if (SKIP_RE.test(line) || BACK_RE.test(line)) return 'remark'
  if (FINISHED_RE.test(line)) return 'next'
  const action = coachActionOf(line)
  if (action && action !== 'back') return action
  if (asksToWait(line)) return 'wait'
  // "Just do it" hands the task over to Jarn.
  return (isOtherCommand(line) && !ASKS_RE.test(line)) || isDoInsist(line) ? null : 'remark'
}
