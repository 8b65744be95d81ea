import type { IslandMode } from '../../../shared/island/sizes.ts'
import type { IslandState } from '../../../shared/island/state.ts'
import { IS_WIN } from '../../shared/platform-wording.ts'
import { isVoiceOpened } from './session-peek.ts'
import { CLEARED_ANSWER, type ViewEvent, type ViewState } from './view-state.ts'

const ASK_NOT_TAKEN = 'Jarn could not take that ask. Try again.'
const CLEARED_OFFERS: IslandState = {
  ...CLEARED_ANSWER,
  contextChips: [],
  answerDemoAsk: '',
  answerChips: [],
}

interface HandlerDeps {
  view: ViewState
  mode: IslandMode
  ordinaryAnswer: boolean
  dispatch(event: ViewEvent): void
  addNotice(line: string): void
}

/** What the views can ask the root to do. */
export function createHandlers({ view, mode, ordinaryAnswer, dispatch, addNotice }: HandlerDeps) {
  const { jarnIsland } = window
  const { mirror } = view

  /** Changes only the page's copy of the state. */
  const patch = (change: IslandState) => dispatch({ kind: 'update', patch: change })

  /** Shows `change` at once, and takes it back when the ask is not taken. Resolves to whether it was. */
  async function submitAsk(ask: string, change?: IslandState, own?: string): Promise<boolean> {
    if (change) patch(change)
    const { ok } = await jarnIsland.submitAsk(ask, own).catch(() => ({ ok: false }))
    if (ok) return true
    if (change) patch({ thinking: false, ...mirror })
    addNotice(ASK_NOT_TAKEN)
    return false
  }

  async function cancelTask(closes = false): Promise<void> {
    await jarnIsland.cancelTask({ userInitiated: true, closes }).catch(() => {})
  }

  function showWhatWaits(): void {
    patch({ ...CLEARED_ANSWER, transcript: '' })
    // It has not been asked for, so it must not take what the user types next.
    void jarnIsland.nudgeFocus(false)
  }

  async function closeNotch(): Promise<void> {
    if (mirror.sessionPeek) return jarnIsland.endPeek()
    // A cancel would end these too.
    const outlastsAnswer = mirror.paused || mirror.nextAction || isVoiceOpened(mirror.realtime)
    if (mode === 'answer' && outlastsAnswer) return showWhatWaits()
    if (mirror.realtime && mirror.realtime.status !== 'ended') void jarnIsland.endRealtime()
    if (mode === 'answer' && !mirror.permission) return cancelTask(true)
    if (mode === 'panel') return jarnIsland.dismiss()
    if (mode === 'permission') return jarnIsland.dismissPermission()
    if (mode === 'realtime') {
      if (!ordinaryAnswer) return
      patch({ ...CLEARED_ANSWER, transcript: '' })
      return cancelTask()
    }
    await cancelTask()
    // An open panel would keep the keyboard, and the next tap of the talk keys would close it instead of opening it.
    const leavesPanel = mode === 'question' && !mirror.permission
    if (mode === 'answer') void jarnIsland.nudgeFocus(false)
    else if (IS_WIN || leavesPanel) await jarnIsland.dismiss()
  }

  return {
    patch,
    submitAsk,
    closeNotch,
    async sendTypedAsk(ask: string, own?: string): Promise<boolean> {
      const isTaken = await submitAsk(ask, undefined, own)
      // Until then the island has the keyboard, and the user may type on in the answer's field.
      if (isTaken && (mode === 'answer' || view.composingReply))
        patch({ ...CLEARED_OFFERS, thinking: true, transcript: '' })
      return isTaken
    },
    /** `own` is what the user typed or saw on the button, where the ask holds more than that. */
    onAskMore: (ask: string, own?: string) =>
      void submitAsk(ask, { ...CLEARED_OFFERS, thinking: true, answerHasMore: false }, own),
    onShowHow: (ask: string) => void submitAsk(ask, CLEARED_OFFERS),

    onOpen(): void {
      if (!mirror.backgroundResult) return
      patch({ ...CLEARED_OFFERS, transcript: '', backgroundResult: null })
      dispatch({ kind: 'open live', id: mirror.backgroundResult.id })
    },

    /** The island was closed and comes forward for an agent that needs the user. */
    makeRoomForCall(): void {
      if (view.presence === 'shown' || !mirror.answer) return
      dispatch({ kind: 'reply closed' })
      patch({ ...CLEARED_ANSWER, transcript: '' })
    },

    closeStrayReply(): void {
      dispatch({ kind: 'reply closed' })
      // The island stays for whatever waited behind the reply.
      const somethingWaits =
        mirror.permission || mirror.paused || mirror.nextAction || isVoiceOpened(mirror.realtime)
      if (somethingWaits) showWhatWaits()
      else void jarnIsland.dismiss({ unlessTyping: true })
    },
  }
}
