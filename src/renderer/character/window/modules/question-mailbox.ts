import { releaseAll } from '../../../../shared/util/release-all.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import type { GuideController } from '../../controller/guide-controller.ts'

interface QuestionMailboxDeps {
  jarn: Pick<Window['jarn'], 'postForAsk' | 'ackAskAnswer' | 'onAskAnswered'>
  controller: GuideController
}

/** Posts the question on the island to the mailbox, so that the user can also answer it from elsewhere. */
export function mountQuestionMailbox({ jarn, controller }: QuestionMailboxDeps): () => void {
  const { task, questions } = controller
  let posted: { runId: string; text: string } | undefined

  function follow(): void {
    const { question } = task.getState()
    if (question?.question === posted?.text) return
    if (posted) {
      const { runId } = posted
      withoutWaiting(() => jarn.postForAsk({ runId, kind: 'result', text: 'The question is closed.' }))
    }
    posted = undefined
    // The answer to such a question would be stored.
    if (!question || questions.asksForSecret) return
    const { question: text, choices: options } = question
    const runId = task.taskAskId
    posted = { runId, text }
    withoutWaiting(() => jarn.postForAsk({ runId, kind: 'question', text, options }))
  }

  return releaseAll(
    task.onStateChange(follow),
    jarn.onAskAnswered(({ runId, text, ackId }) => {
      const woke = posted?.runId === runId && questions.answer(text, 'mailbox')
      withoutWaiting(() => jarn.ackAskAnswer(ackId, woke))
    }),
  )
}
