import type { Lacks } from '../../../../shared/loop/plan/lacks.ts'
import type { LoopPlan, LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'

export const isAnswer = (step: LoopStep): boolean => step.tool === 'answer'

export const asksUser = (plan: LoopPlan): boolean => !!plan.ask?.question.trim()

/** The plan has steps and all of them are answers. */
export const hasOnlyAnswers = (plan: LoopPlan): boolean => plan.steps.length > 0 && plan.steps.every(isAnswer)

export const wantsGuide = (plan: LoopPlan): boolean => plan.interpretation?.mode === 'show_how'

/** Whether the user wants to know something, and nothing done. */
export const wantsWords = ({ interpretation }: LoopPlan): boolean =>
  ['answer', 'explain', 'research'].includes(interpretation?.mode ?? '')

/** What the plan says that it lacks of what was asked. An earlier service only marks the answer. */
export function lackOf({ interpretation, steps, next }: LoopPlan): Lacks | undefined {
  // What is still being read may supply it.
  if (next === 'continue') return undefined
  const isPartial = steps.some((step) => isAnswer(step) && step.input.partial === true)
  return (
    interpretation?.lacks ?? (isPartial ? (interpretation?.mode === 'do' ? 'means' : 'facts') : undefined)
  )
}

export const answersShort = (plan: LoopPlan): boolean => lackOf(plan) !== undefined

/** Whether the plan stops working on the ask: it asks the user, or only answers in words. */
export function isGiveUp(plan: LoopPlan): boolean {
  // No route can sign in for the user.
  if (lackOf(plan) === 'sign_in') return false
  if (asksUser(plan)) return true
  if (answersShort(plan)) return plan.steps.every((step) => isAnswer(step) || step.effect === 'read')
  return plan.next === 'done' && hasOnlyAnswers(plan)
}
