import type { GuideController } from '../../../controller/guide-controller.ts'

const STYLE_QUESTION_HOLD_MS = 20_000

interface StyleQuestionDeps {
  controller: GuideController
  takeHeldStyleOffer(): { question: string; choices: string[] } | null
  /** Has no line when the reply is neither yes nor no. */
  answerHeldStyleOffer(reply: string): { line?: string } | null
  dropNotchStyleOffer(): void
}

/** Asks, when the current task is over, whether an answer style should be kept. */
export function mountStyleKeepQuestion(deps: StyleQuestionDeps): () => void {
  const { controller } = deps
  return controller.session.addQueuedQuestion(() => {
    const offer = deps.takeHeldStyleOffer()
    if (!offer) return false
    controller.questions.presentHeldQuestion({
      ...offer,
      holdMs: STYLE_QUESTION_HOLD_MS,
      onDropped: deps.dropNotchStyleOffer,
      onReply(reply, source) {
        const line = deps.answerHeldStyleOffer(reply)?.line
        if (line) controller.local.acknowledge(line)
        else void controller.start(reply, { source })
      },
    })
    return true
  })
}
