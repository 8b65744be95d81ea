import type { OperatingSystem } from '../../platform/operating-system.ts'
import type { Permissions } from '../../platform/permissions.ts'
import type { PermissionCardOptions } from './permission-card.ts'
import { grantFix } from './permission-health.ts'
import type { PermissionStates } from './permission-state.ts'

interface PermissionChecksDeps {
  os: Pick<OperatingSystem, 'name'>
  permissions: Pick<Permissions, 'trustedForAccessibility'>
  states: Pick<PermissionStates, 'accessibilityTrusted' | 'screenAccessStatus'>
  isOnboardingOpen(): boolean
  /** The app whose entry in the system's settings counts for Jarn. */
  countedApp(): string
  surfacePermissionCard(options: PermissionCardOptions): unknown
}

/** Checks before an action that needs a permission. The island's card helps the user to grant a missing one. */
export function createPermissionChecks(deps: PermissionChecksDeps) {
  const { os, permissions, states, isOnboardingOpen, countedApp, surfacePermissionCard } = deps
  let askedForAccessibility = false

  return {
    /** Whether Jarn may click and type; `reason` names the caller in the log. */
    checkAccessibility(reason: string): boolean {
      if (states.accessibilityTrusted()) return true
      console.warn(
        `[jarn-desktop] ACCESSIBILITY not granted (${reason}) — clicks/keystrokes blocked until granted`,
      )
      if (isOnboardingOpen() || os.name !== 'darwin') return false
      if (!askedForAccessibility) {
        askedForAccessibility = true
        try {
          // The system's own question puts the app on the list in its settings.
          permissions.trustedForAccessibility(true)
        } catch {
          // The card leads there all the same.
        }
      }
      const card = { scope: ['ax'], relaunch: true, relaunchFor: 'ax' } as const
      surfacePermissionCard({ ...card, reason: grantFix('ax', countedApp()) })
      return false
    },

    /** Whether Jarn may see the screen; called once a capture came back empty. */
    checkScreenAccess(reason: string): boolean {
      const status = states.screenAccessStatus()
      if (status === 'granted') return true
      console.warn(
        `[jarn-desktop] SCREEN ACCESS ${status} (${reason}) — capture is blank until Screen Recording is granted for this build`,
      )
      return false
    },
  }
}
