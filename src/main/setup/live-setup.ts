/*
 * Keeps the state of the running setup in memory and tells listeners about changes, while the
 * stage reached is stored through the progress object. A start takes the wanted or the stored
 * stage, later calls move it forward, and an end clears what the next start must not find. These
 * three go through publish, which replaces the state before it calls the listeners.
 */
import { DEFAULT_SETUP, type LiveSetupState } from '../../shared/ipc/boot-args.ts'
import type { Progress } from './progress.ts'

const LIVE_SETUP_STAGES: readonly LiveSetupState['stageName'][] = ['intro', 'setup', 'demos']

/**
 * Anything but a finite number becomes 0, and the rest lands on an index of the list: 1.9 gives 1,
 * -3 gives 0 and 7 gives 2.
 */
function clampLiveSetupStage(value: unknown): number {
  if (typeof value !== 'number' || !Number.isFinite(value)) return 0
  return Math.min(Math.max(Math.floor(value), 0), LIVE_SETUP_STAGES.length - 1)
}

export type LiveSetup = ReturnType<typeof createLiveSetup>

/** Whether the setup runs on its stage, and how far it is. */
export function createLiveSetup(progress: Progress) {
  const listeners: ((state: LiveSetupState) => void)[] = []
  let state = DEFAULT_SETUP
  let replaying = false

  /** Listeners may keep the state: it is replaced, never changed. */
  function publish(active: boolean, stage: number): LiveSetupState {
    state = { active, stage, stageName: LIVE_SETUP_STAGES[stage]! }
    // A listener may start or end the setup itself and so replace the state; this round still
    // gives the other listeners and the caller its own one.
    const published = state
    for (const listener of listeners) {
      try {
        listener(published)
      } catch (error) {
        console.warn('[jarn-setup] listener failed:', error)
      }
    }
    return published
  }

  return {
    getLiveSetupState: () => state,
    /** The user has finished the setup and sees the tour again. */
    isLiveSetupReplay: () => replaying,
    onChange: (listener: (state: LiveSetupState) => void) => void listeners.push(listener),

    startLiveSetup({
      stage: wanted,
      replay = false,
    }: {
      stage?: number
      replay?: boolean
    } = {}): LiveSetupState {
      const stage = clampLiveSetupStage(wanted ?? progress.stage())
      replaying = replay
      if (replay) console.log('[jarn-setup] replaying the tour (setup already finished)')
      const resumed = stage > 0 ? ' (resumed)' : ''
      console.log(`[jarn-setup] start at stage ${stage} (${LIVE_SETUP_STAGES[stage]})${resumed}`)
      return publish(true, stage)
    },

    /** Moves forward only. */
    setLiveSetupStage(value: unknown): LiveSetupState {
      const stage = clampLiveSetupStage(value)
      // Returning before the save keeps a late or repeated request from lowering the stored stage.
      if (!state.active || stage <= state.stage) return state
      progress.save('stage', stage)
      console.log(`[jarn-setup] stage ${stage} (${LIVE_SETUP_STAGES[stage]})`)
      return publish(true, stage)
    },

    /** Without `finished`, the scene and the step are kept for the next start. */
    endLiveSetup({ finished }: { finished: boolean }): LiveSetupState {
      progress.clear('stage')
      if (finished || replaying) progress.clear('scene', 'step')
      // A replay keeps the stored pick, because it belongs to the setup that was finished earlier.
      if (finished && !replaying) progress.clear('characterPicked')
      console.log(`[jarn-setup] ${replaying ? 'tour replay done' : finished ? 'done' : 'left for later'}`)
      // Reset only now, since the clearing and the log line above still depend on it, but before
      // listeners run and may ask for it.
      replaying = false
      return publish(false, 0)
    },
  }
}
