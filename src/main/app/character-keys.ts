/*
 * Registers the app's global shortcuts and routes each press to the character window. The window
 * is looked up at press time, so a shortcut can be registered before a window exists. One
 * `registered` flag, private to each created object, records whether the last attempt to take the
 * character shortcut succeeded.
 */
import type { Platform } from '../../platform/platform.ts'
import type { AppWindow } from '../../platform/windows.ts'
import { isDebugRun } from '../config/debug-run.ts'
import { reportError } from '../logging/error-reports.ts'

/** Shows and hides the character. */
export const HOTKEY = 'Control+Alt+J'
const DEVELOPER_TOOLS_KEYS = 'CommandOrControl+Alt+I'

interface CharacterKeysDeps {
  platform: Pick<Platform, 'application' | 'shortcuts'>
  getCharacterWindow(): AppWindow | null
  toggleCharacter(window: AppWindow): void
  toggleDeveloperTools(window: AppWindow): void
  track(event: string, properties: Record<string, unknown>): void
}

export type CharacterKeys = ReturnType<typeof createCharacterKeys>

export function createCharacterKeys(deps: CharacterKeysDeps) {
  const { application, shortcuts } = deps.platform
  let registered = false

  return {
    /** Whether the character's shortcut is registered now. */
    characterHotkeyRegistered: () => registered,

    /** `stage` names the moment in the log. */
    registerCharacterHotkey(stage: string): boolean {
      // Releasing our own hold first makes repeat calls safe to make at any stage. The flag guards
      // it so that a hold taken elsewhere in the app is not released.
      if (registered) shortcuts.unregister(HOTKEY)
      registered = shortcuts.register(HOTKEY, () => {
        deps.track('app_summoned', { source: 'hotkey_character' })
        // With no window the press is still tracked, but nothing is toggled.
        const window = deps.getCharacterWindow()
        if (window) deps.toggleCharacter(window)
      })
      if (registered) return true
      console.warn(
        `[jarn-desktop] failed to register ${HOTKEY} (${stage}) — another app has claimed it. "Show character" will not respond.`,
      )
      // `isRegistered` is read after the failure to tell a chord held within this app (true) from
      // one it does not hold (false).
      reportError('globalShortcut.register returned false for the character hotkey', {
        where: 'hotkey.character.register',
        data: { accelerator: HOTKEY, stage, isRegistered: shortcuts.isRegistered(HOTKEY) },
      })
      return false
    },

    /** Only a debug run of a development build takes these keys: browsers use the same ones for their own tools. */
    registerDeveloperToolsKeys(): void {
      if (application.packaged || !isDebugRun()) return
      shortcuts.register(DEVELOPER_TOOLS_KEYS, () => {
        const window = deps.getCharacterWindow()
        if (window) deps.toggleDeveloperTools(window)
      })
    },
  }
}
