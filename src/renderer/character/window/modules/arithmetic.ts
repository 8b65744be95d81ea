import type { GuideController } from '../../controller/guide-controller.ts'
import { arithmeticAsk } from '../../local-asks/arithmetic/ask.ts'

/** Answers sums in the page, without a model. */
export function mountArithmetic({ controller }: { controller: GuideController }): () => void {
  const { task, telemetry, local } = controller
  return controller.askClaims.register('arithmetic', {
    async asTask() {
      const sum = arithmeticAsk(task.userAsk)
      if (!sum) return false
      telemetry.routeLog('local', 'arithmetic')
      local.finishLocal(sum.expr, { say: sum.spoken })
      telemetry.finalizeTask('local', 'done')
      return true
    },
  })
}
