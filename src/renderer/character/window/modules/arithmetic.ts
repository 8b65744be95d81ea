/*
 * Offers each ask to `arithmeticAsk` and claims it only if a sum comes back. An ask beside a
 * running task has both its turns recorded here, while an ask that is the task itself ends through
 * `local` and `telemetry`. Either path returns false before any side effect when there is no sum.
 */
import type { RecentConversation } from '../../../shared/conversation/recent-conversation.ts'
import type { GuideController } from '../../controller/guide-controller.ts'
import { arithmeticAsk } from '../../local-asks/arithmetic/ask.ts'
import { answerBesideTask, isAskBesideTask } from './beside-task.ts'

/** "3 and 4" and "5-7" also answer "Which pages?". */
const REPLY_RE = /^\W*(?:\w+ and \w+|\d+ ?[-–] ?\d+)\W*$/i

interface ArithmeticDeps {
  controller: GuideController
  recent: Pick<RecentConversation, 'recentTurns' | 'recordConversationTurn' | 'recordJarnTurn'>
}

/** Answers sums in the page, without a model. */
export function mountArithmetic({ controller, recent }: ArithmeticDeps): () => void {
  const { task, telemetry, local } = controller
  // Only the latest jarn turn counts. With none yet, the text falls back to empty, the question
  // test fails, and "5-7" still goes to `arithmeticAsk`.
  const answersQuestion = (ask: string) =>
    REPLY_RE.test(ask) &&
    /\?\W*$/.test(recent.recentTurns().findLast(({ role }) => role === 'jarn')?.text ?? '')

  return controller.askClaims.register('arithmetic', {
    besideTask(ask, source) {
      const sum = isAskBesideTask(controller) && arithmeticAsk(ask)
      if (!sum) return false
      recent.recordConversationTurn('user', ask, source)
      recent.recordJarnTurn(sum.expr, 'local-answer')
      answerBesideTask(controller, { line: sum.expr, spoken: sum.spoken })
      return true
    },
    async asTask() {
      // After "Which pages?", "5-7" stops here unparsed, so it isn't answered as a subtraction.
      const sum = !answersQuestion(task.userAsk) && arithmeticAsk(task.userAsk)
      if (!sum) return false
      telemetry.routeLog('local', 'arithmetic')
      local.finishLocal(sum.expr, { say: sum.spoken })
      telemetry.finalizeTask('local', 'done')
      return true
    },
  })
}
