/*
 * Decides what each event does to a push-to-talk hold, without timers or a clock of its own. The
 * reducer returns the next state and a list of effects, which the caller must carry out in order.
 * A press leads from idle to holding and a release back to idle, while a cancel or the ceiling
 * leads to 'cancelling', which refuses presses until 'cancel_settled' or 'reset' arrives.
 */
import type { PttMode, PttSource } from '../../../shared/ipc/ptt.ts'

/**
 * A hold that gets no release is cancelled after this long, so that the microphone cannot stay open. The live voice
 * line sends what was said well before.
 */
export const HOLD_CEILING_MS = 180_000

export interface PttHoldState {
  readonly phase: 'idle' | 'holding' | 'cancelling'
  /** Incremented by each accepted press. */
  readonly holdGenId: number
  /** Null unless holding. */
  readonly source: PttSource | null
  /**
   * Keeps the last hold's value after that hold has ended.
   */
  readonly mode: PttMode
  readonly startedAt: number | null
  readonly monitorAlive: boolean
  readonly monitorParked: boolean
}

export type PttHoldEvent =
  | { type: 'monitor_status'; alive: boolean; parked: boolean }
  | { type: 'pill_toggle'; mode?: PttMode; now: number }
  | { type: 'down'; source: PttSource; mode?: PttMode; now: number }
  | { type: 'up'; now: number }
  | { type: 'cancel'; reason: string }
  | { type: 'ceiling_timeout'; holdGenId: number }
  | { type: 'cancel_settled' | 'reset' }

/**
 * Each effect names the hold that it belongs to, so a timer can say later which hold it was set
 * for.
 */
export type PttHoldEffect = { holdGenId: number } & (
  | { type: 'start_capture'; source: PttSource; mode: PttMode }
  | { type: 'arm_ceiling'; delayMs: number }
  | { type: 'clear_ceiling' }
  | { type: 'commit_capture'; source: PttSource }
  | { type: 'abort_capture'; reason: string }
)

export const initialPttHoldState: PttHoldState = {
  phase: 'idle',
  holdGenId: 0,
  source: null,
  mode: 'act',
  startedAt: null,
  monitorAlive: false,
  monitorParked: false,
}

export function reducePttHold(
  state: PttHoldState,
  event: PttHoldEvent,
): { state: PttHoldState; effects: PttHoldEffect[] } {
  const { phase, holdGenId, source } = state
  const unchanged = { state, effects: [] }
  const clearCeiling = { type: 'clear_ceiling', holdGenId } as const
  const abort = (reason: string) => ({ type: 'abort_capture', holdGenId, reason }) as const
  // Keeps `holdGenId`, so that the next press gets a number not used before.
  const end = (phase: 'idle' | 'cancelling', ...effects: PttHoldEffect[]) => ({
    state: { ...state, phase, source: null, startedAt: null },
    effects,
  })

  switch (event.type) {
    case 'monitor_status':
      return { state: { ...state, monitorAlive: event.alive, monitorParked: event.parked }, effects: [] }
    case 'pill_toggle': {
      const { mode, now } = event
      // While cancelling, the toggle becomes a 'down', which is then refused like any other press.
      return reducePttHold(
        state,
        phase === 'holding' ? { type: 'up', now } : { type: 'down', source: 'pill', mode, now },
      )
    }
    case 'down': {
      if (phase !== 'idle') return unchanged
      // The first hold after the initial state gets number 1, the next one 2.
      const opened = { holdGenId: holdGenId + 1, source: event.source, mode: event.mode ?? 'act' }
      return {
        state: { ...state, ...opened, phase: 'holding', startedAt: event.now },
        effects: [
          { type: 'start_capture', ...opened },
          { type: 'arm_ceiling', holdGenId: opened.holdGenId, delayMs: HOLD_CEILING_MS },
        ],
      }
    }
    case 'up':
      if (phase !== 'holding' || !source) return unchanged
      return end('idle', clearCeiling, { type: 'commit_capture', holdGenId, source })
    case 'cancel':
      return phase === 'holding' ? end('cancelling', clearCeiling, abort(event.reason)) : unchanged
    case 'ceiling_timeout':
      // A timer of hold 1 that fires during hold 2 brings number 1 and is ignored.
      if (phase !== 'holding' || event.holdGenId !== holdGenId) return unchanged
      // There is no ceiling to clear, since its timer has just fired.
      return end('cancelling', abort('ceiling_timeout'))
    case 'cancel_settled':
      return phase === 'cancelling' ? end('idle') : unchanged
    case 'reset':
      // Skips 'cancelling', so a press is accepted right after a reset. Only an open hold has
      // something to abort.
      return phase === 'holding' ? end('idle', clearCeiling, abort('reset')) : end('idle')
  }
}
