/*
 * Queues a question about a held answer style and reports whether there was an offer to present. A
 * reply goes first to the style commands. If they return a line it is acknowledged locally,
 * otherwise the reply starts an ordinary ask.
 */
import type { StyleCommands } from '../../../../shared/answer-style/style-commands.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'

const STYLE_QUESTION_HOLD_MS = 20_000

interface StyleQuestionDeps {
  controller: GuideController
  styleCommands: StyleCommands
}

/** Asks, when the current task is over, whether an answer style should be kept. */
export function mountStyleKeepQuestion({ controller, styleCommands }: StyleQuestionDeps): () => void {
  const { task, sessions } = controller

  async function takeReply(reply: string, source: string): Promise<void> {
    // Read before the await, so that a reply whose run has gone stale meanwhile neither
    // acknowledges nor starts anything.
    const run = task.runId
    const line = await styleCommands.answerHeldStyleOffer(reply, sessions.session?.id)
    if (task.stale(run)) return
    if (line) controller.local.acknowledge(line)
    else await controller.start(reply, { source })
  }

  return controller.session.addQueuedQuestion(() => {
    const offer = styleCommands.takeHeldStyleOffer()
    if (!offer) return false
    controller.questions.presentHeldQuestion({
      ...offer,
      holdMs: STYLE_QUESTION_HOLD_MS,
      onDropped: () => styleCommands.dropOffer('notch'),
      // When no choice was recognised, the user's own words are passed on in its place.
      onReply: (reply, source, choice = reply) => void takeReply(choice, source),
    })
    return true
  })
}
