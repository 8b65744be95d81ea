/*
 * Keeps the latest reconnected display in one waiting slot and offers its workspace when no task
 * is active. The offer is tried as soon as the notice arrives, and again whenever the session's
 * queue calls it. Refusals are counted per display in storage, and the count decides whether a
 * later notice is accepted at all.
 */
import { PAGE_KEYS } from '../../../../shared/kept/page-keys.ts'
import { asObject, numberOr, parseJson } from '../../../../shared/util/json.ts'
import { releaseAll } from '../../../../shared/util/release-all.ts'
import type { ReconnectChip } from '../../../../shared/workspaces/workspaces.ts'
import type { GuideController } from '../../controller/guide-controller.ts'

const OFFER = { choices: ['Yes', 'No'], verbs: ['open'] } as const
const OFFER_HOLD_MS = 20_000
const OFFER_QUEUE_MAX_MS = 60_000
/** After so many refusals nothing is offered for a display. */
const REFUSALS_MAX = 2
const REFUSALS_KEY = PAGE_KEYS.declinedDisplays.at

interface ReconnectOfferDeps {
  jarn: Pick<Window['jarn'], 'onWorkspaceReconnect'>
  controller: GuideController
  storage: Pick<Storage, 'getItem' | 'setItem'>
}

/** Offers to open a saved workspace when its display is connected again. It never interrupts a task. */
export function mountReconnectOffer({ jarn, controller, storage }: ReconnectOfferDeps): () => void {
  const { task, questions, session } = controller
  // Read from storage on each call, so setRefusals merges into the current counts and keeps those
  // of other displays.
  const refusals = () => asObject(parseJson(storage.getItem(REFUSALS_KEY) ?? '')) ?? {}
  const refusalsOf = (displayKey: string) => numberOr(refusals()[displayKey], 0)
  const setRefusals = (displayKey: string, count: number) =>
    storage.setItem(REFUSALS_KEY, JSON.stringify({ ...refusals(), [displayKey]: count }))
  let waiting: { chip: ReconnectChip; at: number } | null = null
  let isShown = false

  function present(): boolean {
    // An active task leaves the notice waiting, and its age is checked only when it can be shown.
    if (!waiting || task.getState().active) return false
    const { chip, at } = waiting
    waiting = null
    if (Date.now() - at > OFFER_QUEUE_MAX_MS) return false
    isShown = true
    questions.presentHeldQuestion({
      apart: true,
      question: `${chip.display || 'Your display'} is connected again. Open your ${chip.workspace} workspace?`,
      choices: OFFER.choices,
      asked: OFFER,
      holdMs: OFFER_HOLD_MS,
      onDropped() {
        isShown = false
      },
      onReply(reply, source, choice) {
        isShown = false
        const [yes, no] = OFFER.choices
        // Two refusals in a row bring the count to 2, and since 2 < 2 is false the next notice is
        // ignored. A yes after the first one sets it back to 0.
        if (choice === no) setRefusals(chip.displayKey, refusalsOf(chip.displayKey) + 1)
        if (choice === yes) setRefusals(chip.displayKey, 0)
        if (choice === no) session.endGuideSession()
        else
          void controller.start(choice === yes ? `open my workspace "${chip.workspace}"` : reply, {
            source,
          })
      },
    })
    return true
  }

  return releaseAll(
    session.addQueuedQuestion(present),
    jarn.onWorkspaceReconnect((chip) => {
      // An empty chip, or one refused too often, also clears a notice that was still waiting.
      const isWanted = chip && refusalsOf(chip.displayKey) < REFUSALS_MAX
      waiting = isWanted ? { chip, at: Date.now() } : null
      // With a question already on show, that session is ended and the new notice stays in the
      // slot for the queue.
      if (isShown) session.endGuideSession()
      else present()
    }),
  )
}
