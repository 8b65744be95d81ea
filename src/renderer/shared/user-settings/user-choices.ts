import { createSavedUrls } from './saved-urls.ts'
import { createToolPrefs } from './tool-prefs.ts'
import { createUserGoal } from './user-goal.ts'
import { createUserSettings, type UserSettingsDeps } from './user-settings.ts'
import { createVibeMemory, type VibeMemoryDeps } from './vibe-memory.ts'

/** The user's choices, stored at the backend for all machines of the account. Nothing here throws. */
export function createUserChoices(deps: VibeMemoryDeps & UserSettingsDeps) {
  const memory = createVibeMemory(deps)
  return Object.freeze({
    ...createUserSettings(memory, deps),
    ...createSavedUrls(memory),
    ...createUserGoal(memory),
    ...createToolPrefs(memory),
    bindGoalAccountEpoch: memory.bindAccountEpoch,
  })
}
