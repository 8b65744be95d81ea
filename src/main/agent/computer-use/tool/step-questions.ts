import { sendsToOwnAssistant } from '../../../../shared/loop/plan/own-assistant.ts'
import type { ToolRunContext } from '../../loop/tool-contract.ts'
import type { HandsQuestion } from '../../tools/hands-contract.ts'
import { questionKindOf } from '../hands/consent.ts'

/** How many questions a yes to the whole step answers. */
const COVERED_BY_DEFAULT = 1
const COVERED_FOR_DELETE = 5

export const toOwnAssistant = ({ step, plan_effect, situation, interpretation }: ToolRunContext): boolean =>
  sendsToOwnAssistant({ ...step, effect: plan_effect ?? step.effect }, situation.windows, interpretation)

/** Answers the hands' questions during one step, and puts the rest to the user. */
export function createStepAsk(context: ToolRunContext) {
  const { step, confirmed } = context
  let covered = 0
  let heldPost: string | undefined

  return {
    /** The question about posting that a direct screen act met. It needs a plan before it is asked. */
    heldPost: () => heldPost,

    async ask({ kind, question }: HandsQuestion): Promise<boolean> {
      // The user sees what is paid for only at the press itself, so no earlier yes covers money.
      const yesCovers = confirmed && kind !== 'money' && kind === questionKindOf(step.effect)
      if (yesCovers && covered++ < (step.effect === 'delete' ? COVERED_FOR_DELETE : COVERED_BY_DEFAULT))
        return true
      if (kind === 'post' && step.input.directScreenAct === true) {
        heldPost ??= question
        return false
      }
      return (kind === 'post' && toOwnAssistant(context)) || (await context.confirm?.(question)) === true
    },
  }
}
