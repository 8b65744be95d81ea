/*
 * Turns the modes that the stage asks for into updates of the island. A mode with text becomes a
 * full state laid over the resting one, is sent to the island and then brings it above the stage.
 * A level goes out alone, and a clear puts the island to rest and hides it.
 */
import type { AppWindow } from '../../platform/windows.ts'
import type { StageNotchMode } from '../../shared/ipc/setup.ts'
import type { IslandState } from '../../shared/island/state.ts'
import { clamp } from '../../shared/util/clamp.ts'
import { cutCharsSafe } from '../../shared/util/cut-text.ts'
import type { Island } from '../surfaces/island/island.ts'

const TEXT_MAX = 200

/**
 * Modes are spread over these values, so a change from working to listening also sends active:
 * false and an empty task.
 */
const AT_REST = {
  listening: false,
  active: false,
  thinking: false,
  transcript: '',
  task: '',
  level: 0,
  intent: '',
} satisfies IslandState

export interface SetupNotchDeps extends Pick<Island, 'updateIsland' | 'hideIsland' | 'showIsland'> {
  getIslandWindow(): AppWindow | null
  isSetupActive(): boolean
}

export type SetupNotch = ReturnType<typeof createSetupNotch>

/** The island while the stage shows what it is for. */
export function createSetupNotch(deps: SetupNotchDeps) {
  const { updateIsland } = deps

  /** Shows the island above the stage. */
  function raise(): void {
    deps.showIsland({ reason: 'setup', force: 'onboarding' })
    deps.getIslandWindow()?.moveToTop()
  }
  function reset(): void {
    updateIsland(AT_REST)
    deps.hideIsland()
  }

  function patchFor(mode: StageNotchMode, text: string): IslandState {
    if (mode === 'listening') return { ...AT_REST, listening: true, transcript: text }
    if (mode === 'working') return { ...AT_REST, active: true, thinking: true, task: text, intent: text }
    return AT_REST
  }

  return {
    reset,
    raise,
    show({ mode, text = '', level = 0 }: { mode: StageNotchMode; text?: string; level?: number }): void {
      // Comes before the check for an active setup, so that the island can still be cleared once
      // the setup has ended.
      if (mode === 'clear') reset()
      else if (!deps.isSetupActive()) return
      else if (mode === 'level') updateIsland({ level: clamp(level, 0, 1) })
      else {
        updateIsland(patchFor(mode, cutCharsSafe(text, TEXT_MAX)))
        raise()
      }
    },
  }
}
