/*
 * Holds at most one question from the browser page until no task is active and no other question
 * is up. A question is tried as soon as it arrives, and present is also registered with the
 * session's queued questions for a later try. A newer question takes the place of one that still
 * waits.
 */
import type { PageScriptQuestion } from '../../../../shared/ipc/browser-page.ts'
import { releaseAll } from '../../../../shared/util/release-all.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import type { GuideController } from '../../controller/guide-controller.ts'

interface PageScriptOfferDeps {
  browserPage: Pick<Window['jarnBrowserPage'], 'onQuestion' | 'reply'>
  controller: GuideController
}

/** Asks the user whether Jarn may turn page scripts on in a browser that a background task needs. */
export function mountPageScriptOffer({ browserPage, controller }: PageScriptOfferDeps): () => void {
  const { task, questions, session } = controller
  let waiting: { asked: PageScriptQuestion; until: number } | null = null

  // Returns true only when it has put the question up.
  function present(): boolean {
    if (!waiting || task.getState().active || questions.isUp) return false
    const { asked, until } = waiting
    // The time runs from the arrival: a question with a holdMs of 60000 that has waited 20000 is
    // presented with 40000 left.
    const holdMs = until - Date.now()
    // Cleared before the check of the time, so an expired question is dropped and none is put up
    // twice.
    waiting = null
    if (holdMs <= 0) return false
    const { id, question, choices } = asked
    questions.presentHeldQuestion({
      apart: true,
      question,
      spoken: question,
      choices,
      asked: { choices },
      holdMs,
      // A reply that fits no choice counts as "not now" for the page, and is then started as an
      // ask of its own.
      onReply(reply, source, choice) {
        withoutWaiting(() => browserPage.reply(id, choice ?? 'not now'))
        if (choice) session.endGuideSession()
        else void controller.start(reply, { source })
      },
    })
    return true
  }

  return releaseAll(
    session.addQueuedQuestion(present),
    browserPage.onQuestion((asked) => {
      waiting = { asked, until: Date.now() + asked.holdMs }
      present()
    }),
  )
}
