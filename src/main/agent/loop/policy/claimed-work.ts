import type { LoopPlan, LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import type { StepResult } from '../../../../shared/loop/steps.ts'
import { REQUEST_PASTS } from '../../../../shared/loop/wording/past-tense.ts'
import { hasActed } from '../turn/steps/ran.ts'
import { hasOnlyAnswers, isAnswer } from './plan-shape.ts'

const DONE = [...REQUEST_PASTS].join('|')
/** "Done.", "Added eggs to your list.", "I've just moved both files." */
const CLAIM = new RegExp(
  String.raw`^(?:(?:okay|ok|sure|yes)[,.!]? )?(?:done|all (?:done|set)|${DONE})\b|^[^.!?\n]*\bI(?:['’]ve| have)?(?: (?:just|now|also|already|successfully))? (?:${DONE})\b(?! (?:no|nothing)\b)`,
  'i',
)

/** Whether an answer begins by saying that something was done for the user. */
export const claimsWork = (text = ''): boolean => CLAIM.test(text.trim())

const claims = (step: LoopStep): boolean => isAnswer(step) && claimsWork(step.text)

/** Refuses an answer which says that the ask was done, when no step of the ask has done anything. */
export function claimWithoutWork(plan: LoopPlan, results: readonly StepResult[]): string | undefined {
  if (plan.interpretation?.mode !== 'do' || !hasOnlyAnswers(plan) || !plan.steps.some(claims))
    return undefined
  if (hasActed(results)) return undefined
  return 'nothing_done: the answer says that something was done, but no step of this ask did it. Plan the steps that do it, or answer what is true'
}
