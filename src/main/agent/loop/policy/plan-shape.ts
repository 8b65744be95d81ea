import type { LoopPlan, LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'

/** A planner that forgets the `partial` flag still says at the start of its answer what it could not do. */
const OPENING_CHARS = 200
const FALLS_SHORT =
  /\bI(?: (?:could|can|do|did|was)(?: ?not|n['’]t|['’]t)(?: able to)?| was unable to|(?: am|['’]m) (?:unable|not able) to) (?:find|see|read|access|locate|reach|open|load|retrieve|get to|have access)\b/i
const NEEDS_THE_USER =
  /(?:(?:^|[.!?]\s+)(?!\w+ed\b)|\b(?:please|you(?:['’]ll| will)? (?:need|have) to|(?:wants|needs|asks|requires) you to|once you(?:['’]ve)?) )(?:(?:sign|log)(?:ed|ged)? in|unlock|authenticate|(?:enter|type) (?:your|the) (?:password|passcode|(?:verification )?code)|(?:solve|complete) the captcha)/i

export const isAnswer = (step: LoopStep): boolean => step.tool === 'answer'

export const asksUser = (plan: LoopPlan): boolean => !!plan.ask?.question.trim()

/** The plan has steps and all of them are answers. */
export const hasOnlyAnswers = (plan: LoopPlan): boolean => plan.steps.length > 0 && plan.steps.every(isAnswer)

export const wantsGuide = (plan: LoopPlan): boolean => plan.interpretation?.mode === 'show_how'

/** Whether the user wants to know something, and nothing done. */
export const wantsWords = ({ interpretation }: LoopPlan): boolean =>
  ['answer', 'explain', 'research'].includes(interpretation?.mode ?? '')

/** Whether an answer says at its start that something could not be found or read. */
export const fallsShort = (text = ''): boolean => FALLS_SHORT.test(text.slice(0, OPENING_CHARS))

export const missesFacts = (plan: LoopPlan): boolean =>
  plan.steps.some((step) => isAnswer(step) && fallsShort(step.text))

/** Whether the plan's answer says that it lacks what was asked. */
export const answersShort = (plan: LoopPlan): boolean =>
  missesFacts(plan) || plan.steps.some((step) => isAnswer(step) && step.input.partial === true)

/** Whether the step hands over to the user for something that no route can do, such as signing in. */
const blockedOnUser = (step: LoopStep): boolean => isAnswer(step) && NEEDS_THE_USER.test(step.text ?? '')

/** Whether the plan stops working on the ask: it asks the user, or only answers in words. */
export function isGiveUp(plan: LoopPlan): boolean {
  if (plan.steps.some(blockedOnUser)) return false
  if (asksUser(plan)) return true
  if (answersShort(plan)) return plan.steps.every((step) => isAnswer(step) || step.effect === 'read')
  return plan.next === 'done' && hasOnlyAnswers(plan)
}
