import { DEFAULT_SETUP, type LiveSetupState } from '../../shared/ipc/boot-args.ts'
import type { Progress } from './progress.ts'

const STAGE_NAMES: readonly LiveSetupState['stageName'][] = ['intro', 'setup', 'demos']

function clampStage(value: unknown): number {
  if (typeof value !== 'number' || !Number.isFinite(value)) return 0
  return Math.min(Math.max(Math.floor(value), 0), STAGE_NAMES.length - 1)
}

export type LiveSetup = ReturnType<typeof createLiveSetup>

/** Whether the setup runs on its stage, and how far it is. */
export function createLiveSetup(progress: Progress) {
  const listeners: ((state: LiveSetupState) => void)[] = []
  let state = DEFAULT_SETUP
  let replaying = false

  /** Listeners may keep the state: it is replaced, never changed. */
  function publish(active: boolean, stage: number): LiveSetupState {
    state = { active, stage, stageName: STAGE_NAMES[stage]! }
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
    state: () => state,
    /** The user has finished the setup and sees the tour again. */
    isReplay: () => replaying,
    onChange: (listener: (state: LiveSetupState) => void) => void listeners.push(listener),

    start({ stage: wanted, replay = false }: { stage?: number; replay?: boolean } = {}): LiveSetupState {
      const stage = clampStage(wanted ?? progress.stage())
      replaying = replay
      if (replay) console.log('[jarn-setup] replaying the tour (setup already finished)')
      const resumed = stage > 0 ? ' (resumed)' : ''
      console.log(`[jarn-setup] start at stage ${stage} (${STAGE_NAMES[stage]})${resumed}`)
      return publish(true, stage)
    },

    /** Moves forward only. */
    setStage(value: unknown): LiveSetupState {
      const stage = clampStage(value)
      if (!state.active || stage <= state.stage) return state
      progress.save('stage', stage)
      console.log(`[jarn-setup] stage ${stage} (${STAGE_NAMES[stage]})`)
      return publish(true, stage)
    },

    /** Without `finished`, the scene and the step are kept for the next start. */
    end({ finished }: { finished: boolean }): LiveSetupState {
      progress.clear('stage')
      if (finished || replaying) progress.clear('scene', 'step')
      if (finished && !replaying) progress.clear('characterPicked')
      console.log(`[jarn-setup] ${replaying ? 'tour replay done' : finished ? 'done' : 'left for later'}`)
      replaying = false
      return publish(false, 0)
    },
  }
}
