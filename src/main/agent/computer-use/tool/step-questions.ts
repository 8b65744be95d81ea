import type { ToolRunContext } from '../../loop/tool-contract.ts'
import type { HandsQuestion } from '../../tools/hands-contract.ts'

/** Puts the hands' questions during one step to the user. */
export function createStepAsk({ step, confirm }: ToolRunContext) {
  let heldPost: string | undefined

  return {
    /** The question about posting that a direct screen act met. It needs a plan before it is asked. */
    heldPost: () => heldPost,

    async ask({ kind, question }: HandsQuestion): Promise<boolean> {
      if (kind !== 'post' || step.input.directScreenAct !== true) return (await confirm?.(question)) === true
      heldPost ??= question
      return false
    },
  }
}
