/*
 * Fills long silences during an ask: a timer looks after 8 seconds and then every 12, until three
 * lines have been said. Lines from other speakers restart the wait through `restartWait`.
 */
import { Timer } from '../timer.ts'
import { expectsReply } from './ask-kinds.ts'
import type { EarlyAck } from './early-ack.ts'
import type { Say, SpeechContext } from './say.ts'

const WORKING_FIRST_MS = 8000
const WORKING_GAP_MS = 12_000
export const WORKING_LINES_MAX = 3

/** The interpretation modes that end in words. */
const ANSWER_MODES: readonly string[] = ['answer', 'explain', 'research', 'clarify']

/** Says now and then what a long ask is doing. */
export function createWorkingLines(context: SpeechContext, say: Say, earlyAck: EarlyAck) {
  const { input, deps, state, stops, confirmations } = context
  const timer = new Timer()
  let saidCount = 0

  // Until there is an interpretation, the user's words decide; afterwards its mode and `speak` do.
  function wantsSilence(): boolean {
    if (!state.interp) return expectsReply(input.said) || earlyAck.isSuppressed()
    return ANSWER_MODES.includes(state.interp.mode) || state.interp.speak !== 'result'
  }

  function sayWorkingLine(): boolean {
    if (state.latestIntent && say('step', state.latestIntent)) return true
    // The fixed phrase is only for an ask that has had nothing but acknowledgements.
    if (saidCount > 0 || state.spoken.some(({ kind }) => kind !== 'ack')) return false
    return say('step', deps.phrase?.('working') ?? '')
  }

  function fire(): void {
    if (stops.soft.aborted) return
    if (!confirmations.anyOpen() && state.firstActAt !== undefined) {
      // Returns without a new timer, so the working lines end here for good. An open card or an
      // ask without a first act only postpones them.
      if (wantsSilence()) return
      // A refused line does not use up the limit.
      if (sayWorkingLine()) saidCount++
    }
    if (saidCount < WORKING_LINES_MAX) timer.start(WORKING_GAP_MS, fire)
  }

  timer.start(WORKING_FIRST_MS, fire)
  return {
    restartWait(): void {
      if (timer.running) timer.start(saidCount > 0 ? WORKING_GAP_MS : WORKING_FIRST_MS, fire)
    },
    clear: () => timer.clear(),
  }
}
