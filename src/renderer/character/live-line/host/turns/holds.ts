import type { PttPrebufferResult } from '../../../../shared/microphone/prebuffer/prebuffer.ts'
import type { CaptureEnd } from '../../parts/input.ts'
import type { RealtimeSession } from '../../session.ts'
import type { LineSlot } from '../line-slot.ts'
import type { LineView } from '../view/line-view.ts'
import type { Answering } from './answering.ts'

/** A lost connection is noticed well within this time. The user no longer waits for an older ask. */
const WORDS_LOST_MAX_MS = 30_000

interface HoldsDeps {
  slot: Pick<LineSlot, 'liveSession'>
  view: Pick<LineView, 'shown' | 'show' | 'update' | 'send'>
  answering: Answering
  questionIsUp(): boolean
}

/** Lets a live line carry a push-to-talk hold. */
export function createHolds({ slot, view, answering, questionIsUp }: HoldsDeps) {
  /** The line took the open hold, and has since neither sent nor dropped it. */
  const carriesHold = () => view.shown.capturing
  let carrier: RealtimeSession | null = null
  /** When the line took a hold whose words are not known yet; else 0. */
  let awaitsWordsSince = 0

  return {
    carriesHold,
    lostPttCapture: (): boolean => carrier !== null && carrier !== slot.liveSession(),

    /** The words of the last hold are known, or the voice has answered without them. */
    noteWords(): void {
      awaitsWordsSince = 0
    },

    /** Returns whether the line that ended took a recent hold whose words never came. */
    takeWordsLost(): boolean {
      const isLost = Date.now() - awaitsWordsSince < WORDS_LOST_MAX_MS
      awaitsWordsSince = 0
      return isLost
    },

    beginPttCapture(heldSince: number, readBuffered: () => PttPrebufferResult): boolean {
      awaitsWordsSince = 0
      const session = slot.liveSession()
      if (!session) return false
      // Unless it is muted, a hands-free line hears the words anyway, and would answer them twice. The answer to a
      // question is transcribed in the page, so that no model stands between a yes and its card.
      if (!session.pttMode || questionIsUp()) {
        session.interrupt({ reason: 'push-to-talk press (user took the floor)' })
        return !session.pttMode && !view.shown.muted
      }
      if (!session.beginPttCapture(heldSince, readBuffered(), readBuffered)) return false
      carrier = session
      answering.clearAnswering()
      view.update({ capturing: true, pttTurnOpen: true, userPartial: '', notice: null })
      return true
    },

    setPttDrawing(drawing: boolean): void {
      if (!carriesHold()) return
      slot.liveSession()?.setPttDrawing(drawing)
      view.send({ drawing })
    },

    noteCaptureEnd({ committed }: CaptureEnd): void {
      carrier = null
      awaitsWordsSince = committed ? Date.now() : 0
      if (carriesHold()) view.send({ drawing: false })
      if (committed) {
        view.show({ capturing: false })
        answering.beginAnswering()
        return
      }
      view.update({ capturing: false, pttTurnOpen: false, userPartial: '' })
      answering.clearAnswering()
    },
  }
}
