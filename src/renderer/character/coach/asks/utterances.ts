import type { CoachAction } from '../../../../shared/overlay/step-card.ts'
import { isInterruptWord } from '../../../../shared/replies/short-lines.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'

/** The ask of the island's Done action. It reads as "next". */
export const COACH_DID_IT = 'I did it, next step'

const whole = (words: RegExp) =>
  phrase`^(?:(?:ok(?:ay)?|alright|yes|yeah|jarn)[,.]? )*${words}(?:,? (?:please|thanks|thank you))?[.!?]*$`

const ADVANCE_RE = whole(phrase`
  (?:(?:I )?(?:did it|did that|got it|done)[,.]? )?(?:next(?: one| step| stop)?|go on|continue|keep going|move on|what's next)|
  (?:I )?(?:did|got) (?:it|that)|done|ok(?:ay)?`)
const BACK_RE = whole(phrase`(?:go )?back(?: one)?|(?:the )?previous(?: one| step| stop)?`)
const DONE_RE = whole(phrase`
  (?:I'm|I am|we're) (?:all )?(?:done|finished)|that's (?:enough|all)|enough|
  (?:stop|end|exit|quit|close|cancel) (?:the |this )?(?:tour|walkthrough|guide)`)

const WAIT_RE = whole(phrase`wait|hold on|hang on|(?:just )?(?:a|one) (?:second|sec|minute|moment)`)
const REMARK_RE = phrase`
  ^(?:(?:ok(?:ay)?|hmm+|wait|but|no)[,.]? )*
  (?:I (?:can't|cannot|don't|do not|didn't|already|only see|see|get an?|got an?)|I'm (?:stuck|lost|not sure)|
  (?:it|that|this)(?:'s not| (?:says|shows|asks|is not|isn't|didn't|doesn't|won't|failed))|there(?:'s| is| are) no|nothing happen|
  where(?:'s| is) (?:it|that|the)|which (?:one|button)|what now|now what|what do you mean)`

/** The guide waits for the learner in any case. */
export const asksToWait = (text: string): boolean => WAIT_RE.test(text.trim())

export function coachActionOf(text: string): CoachAction | null {
  const line = text.trim()
  if (ADVANCE_RE.test(line)) return 'next'
  if (BACK_RE.test(line)) return 'back'
  return DONE_RE.test(line) || (isInterruptWord(line) && !asksToWait(line)) ? 'close' : null
}

/** Whether the learner reports on the step, as in "I can't find it". */
export const isLearnerRemark = (text: string): boolean => REMARK_RE.test(text.trim())
