import { asObject, oneOf } from '../util/json.ts'
import { STACK_ROLES, type StackPlan } from './roadmap.ts'

const CHOICE_MAX = 120

/** Whether the value is a plan that may be saved. An empty one is. */
export function validStackPlanChoices(value: unknown): value is StackPlan {
  const plan = asObject(value)
  return (
    plan !== null &&
    Object.entries(plan).every(
      ([role, choice]) =>
        oneOf(STACK_ROLES, role) !== undefined &&
        typeof choice === 'string' &&
        choice.length <= CHOICE_MAX &&
        !/\p{Cc}/u.test(choice),
    )
  )
}
