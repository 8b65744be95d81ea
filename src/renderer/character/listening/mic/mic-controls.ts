/*
 * Steers the one `MicCapture` for two uses: an ask that the user toggles on and off, and a
 * dictation that is started and ended by its id. Each use passes its own taker to `mic.open`, and
 * the capture then reports to that taker. A start first makes sure that nothing else records, then
 * takes the voice over from the turn and the live line, and then opens.
 */
import type { DictationEnd } from '../../../../shared/ipc/dictation.ts'
import { prepareInput } from '../../../shared/bridge/prepare-input.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import { interactionBegin, interactionMark } from '../../../shared/trace/interaction-clock.ts'
import type { GuideController } from '../../controller/guide-controller.ts'
import type { CaptureState } from '../capture-state.ts'
import type { PttTurn } from '../hold/ptt-turn.ts'
import type { LineForListening } from '../neighbours.ts'
import type { CaptureEnd, CaptureTaker, MicCapture } from './mic-capture.ts'
import { type AskTakerDeps, createAskTaker, createDictationTaker } from './takers.ts'

interface MicControlsDeps extends Omit<AskTakerDeps, 'isWindows'> {
  jarn: Pick<Window['jarn'], 'platform' | 'getSession' | 'dictation' | 'islandShow'>
  controller: Pick<GuideController, 'task' | 'dismiss'>
  state: CaptureState
  mic: MicCapture
  turn: PttTurn
  liveLine: Pick<LineForListening, 'yieldToMicCapture'>
  warmVoicePath(reason: string): void
}

/** The microphone toggle, the review field and dictation. */
export function createMicControls(deps: MicControlsDeps) {
  const { jarn, controller, state, mic, turn, line, transcripts, liveLine } = deps
  const isWindows = jarn.platform === 'win32'
  const askTaker = createAskTaker({ ...deps, isWindows })
  let dictation: { captureId: string; taker: CaptureTaker } | undefined
  // Both are needed: while a microphone is still opening, the phase is idle and `mic.stage` alone
  // tells.
  const isTaken = () => mic.stage !== 'idle' || state.getPhase() !== 'idle'

  function takeOverFromVoice(): void {
    turn.abandon('microphone-reply')
    liveLine.yieldToMicCapture()
    deps.warmVoicePath('mic button')
  }

  function endMic(end: CaptureEnd): Promise<void> {
    interactionMark('release')
    prepareInput('release')
    return mic.end(end)
  }

  /** `text` is what the user sent from the review field. */
  async function endCapture(text?: string): Promise<void> {
    // A turn goes before the open capture, and that before the review field. With no text to send,
    // as while the microphone opens, the last branch does nothing.
    if (turn.isOpen) turn.endPttTurn()
    else if (text === undefined && mic.stage === 'recording') await endMic('send')
    else transcripts.sendReviewed(text)
  }

  return {
    endCapture,
    enterReview: () => endMic('review'),

    async toggleVoice(): Promise<void> {
      if (state.getPhase() === 'recording') return endCapture()
      const session = await jarn.getSession().catch(() => undefined)
      // The island's panel has the sign-in form.
      if (session === null) withoutWaiting(jarn.islandShow)
      // Checked after the await, during which another capture may have begun. No await follows
      // until `mic.open`, which takes its place at once.
      if (!session || isTaken()) return
      takeOverFromVoice()
      transcripts.drop()
      // `drop` forgets the question to answer, so it has to come before this one is noted.
      if (!transcripts.answerHeldQuestion() && controller.task.getState().active) controller.dismiss()
      prepareInput('microphone')
      interactionBegin('mic')
      await mic.open(askTaker)
    },

    /** A hold is cancelled only by `cancelPttTurn`. */
    cancelCapture(): void {
      mic.cancel()
      if (transcripts.inReview) askTaker.cancelled()
    },

    async startDictation(captureId: string): Promise<void> {
      const taker: CaptureTaker = createDictationTaker(captureId, {
        send: (relay) => withoutWaiting(() => jarn.dictation(relay)),
        refuseSecret: (text) => transcripts.refuseSecret(text),
        isWindows,
      })
      // The requester waits for an end.
      if (isTaken()) return taker.cancelled()
      takeOverFromVoice()
      // Asked before `drop`, which ends the review.
      if (transcripts.inReview) line.clear()
      transcripts.drop()
      dictation = { captureId, taker }
      await mic.open(taker)
    },

    /** Ends this dictation, or whichever runs. Nothing happens when it is over. */
    async endDictation(captureId: string | null, end: DictationEnd): Promise<void> {
      if (!dictation || mic.taker !== dictation.taker) return
      if (captureId !== null && captureId !== dictation.captureId) return
      // `mic.end` ignores a capture that is still opening, so that one is cancelled instead of
      // recording on.
      if (end === 'drop' || mic.stage === 'opening') mic.cancel()
      else await mic.end(end)
    },
  }
}
