import type { Dialogs } from '../../platform/dialogs.ts'
import type { OperatingSystem } from '../../platform/operating-system.ts'
import type { Permissions } from '../../platform/permissions.ts'
import { PANE_URL } from './permission-panes.ts'
import type { PermissionStates } from './permission-state.ts'

const SETTINGS_INTERVAL_MS = 30_000

interface PermissionChecksDeps {
  os: Pick<OperatingSystem, 'name' | 'openAddress'>
  permissions: Pick<Permissions, 'trustedForAccessibility'>
  dialogs: Dialogs
  states: Pick<PermissionStates, 'accessibilityTrusted' | 'screenAccessStatus'>
  isOnboardingOpen(): boolean
  relaunchJarn(why: string): void
  now?(): number
}

/** Checks before an action that needs a permission, which help the user to grant it when it is missing. */
export function createPermissionChecks(deps: PermissionChecksDeps) {
  const { os, permissions, dialogs, states, isOnboardingOpen, relaunchJarn, now = Date.now } = deps
  let askedForAccessibility = false
  const openedAt = { ax: Number.NEGATIVE_INFINITY, screen: Number.NEGATIVE_INFINITY }

  function openSettings(pane: 'ax' | 'screen'): void {
    if (now() - openedAt[pane] <= SETTINGS_INTERVAL_MS) return
    openedAt[pane] = now()
    os.openAddress(PANE_URL[pane]).catch(() => {})
  }

  async function promptRelaunchForAccessibility(): Promise<void> {
    const pressed = await dialogs.showMessage({
      type: 'info',
      message: 'Jarn needs Accessibility to click and type for you.',
      detail:
        'Turn ON “Jarn” under System Settings → Privacy & Security → Accessibility (opening now), then reopen Jarn.\n\n' +
        'macOS only applies the permission on a fresh launch — that’s why toggling it while Jarn is open changes nothing. Once it’s on, click “Quit & Reopen Jarn” below.',
      buttons: ['Quit & Reopen Jarn', 'Later'],
      defaultButton: 0,
      cancelButton: 1,
    })
    if (pressed === 0) relaunchJarn('accessibility')
  }

  return {
    /** Whether Jarn may click and type; `reason` names the caller in the log. */
    checkAccessibility(reason: string): boolean {
      if (states.accessibilityTrusted()) return true
      console.warn(
        `[jarn-desktop] ACCESSIBILITY not granted (${reason}) — clicks/keystrokes blocked until granted`,
      )
      if (isOnboardingOpen() || os.name !== 'darwin') return false
      const first = !askedForAccessibility
      askedForAccessibility = true
      if (first) {
        try {
          permissions.trustedForAccessibility(true)
        } catch {
          // The settings open regardless.
        }
      }
      openSettings('ax')
      if (first) promptRelaunchForAccessibility().catch(() => {})
      return false
    },

    /** Whether Jarn may see the screen; called once a capture came back empty. */
    checkScreenAccess(reason: string): boolean {
      const status = states.screenAccessStatus()
      if (status === 'granted') return true
      console.warn(
        `[jarn-desktop] SCREEN ACCESS ${status} (${reason}) — capture is blank until Screen Recording is granted for this build`,
      )
      const refused = status === 'denied' || status === 'restricted'
      if (!isOnboardingOpen() && os.name === 'darwin' && refused) openSettings('screen')
      return false
    },
  }
}
