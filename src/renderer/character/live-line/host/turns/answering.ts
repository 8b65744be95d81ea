import type { LineSlot } from '../line-slot.ts'
import type { LineView } from '../view/line-view.ts'

export const RT_ANSWERING_MAX_MS = 12_000
const RT_ANSWERING_SPEECH_POLL_MS = 500

interface AnsweringDeps {
  slot: Pick<LineSlot, 'session'>
  view: Pick<LineView, 'shown' | 'update'>
  /** No reply came in time. */
  onTimeout(): void
}

export type Answering = ReturnType<typeof createAnswering>

/** Tracks the time from a turn of the user until the voice has finished its reply. */
export function createAnswering({ slot, view, onTimeout }: AnsweringDeps) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let replyDone = false

  function clearAnswering(): void {
    clearTimeout(timer)
    // A released hold's turn is open until its words, or the answer, have come.
    if (view.shown.answering) view.update({ answering: false, pttTurnOpen: view.shown.capturing })
  }

  function endWhenQuiet(): void {
    clearTimeout(timer)
    if (slot.session?.speaking) {
      timer = setTimeout(endWhenQuiet, RT_ANSWERING_SPEECH_POLL_MS)
      return
    }
    clearAnswering()
    if (!replyDone) onTimeout()
  }

  return {
    clearAnswering,

    beginAnswering(): void {
      replyDone = false
      clearTimeout(timer)
      timer = setTimeout(endWhenQuiet, RT_ANSWERING_MAX_MS)
      view.update({ answering: true })
    },

    /** The reply's text is complete; its sound may still play. */
    noteReplyDone(): void {
      if (!view.shown.answering) return
      replyDone = true
      endWhenQuiet()
    },
  }
}
