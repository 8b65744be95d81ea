import type { Jarn } from '../../jarn.ts'
import { axControlAllowed, screenCaptureAllowed } from '../../storage/privacy-gate.ts'
import { createReadHelper } from '../accessibility/helper-reads.ts'
import { isTerminalTarget } from '../focus/app-keys.ts'
import { FocusGuardController, spawnHelper } from '../focus/focus-guard.ts'
import { createFrontApps } from '../focus/frontmost.ts'
import { createJarnAppTest } from '../focus/own-app.ts'
import { createBrowserTabs } from './browser-tabs.ts'
import { createBrowserUrls } from './browser-url.ts'
import { createDesktopInventory } from './desktop-inventory.ts'
import { createInstalledAppsCache } from './installed-apps-cache.ts'
import { createWindowsAppLists } from './windows-app-lists.ts'
import { createWindowsApps } from './windows-apps.ts'

export type Apps = ReturnType<typeof createApps>

/** Which applications there are, which one is in front, and which the user was in. */
function createApps(jarn: Jarn) {
  const { platform, appKnowledge, helper, windows } = jarn
  const { application, os } = platform
  const { listWindows } = windows
  const isJarnApp = createJarnAppTest({ os, application })
  const front = createFrontApps({ ...helper, ...appKnowledge, os, listWindows, isJarnApp })
  const readHelper = createReadHelper({ ...helper, axControlAllowed })
  const tabs = createBrowserTabs({ ...helper, os, readHelper, axControlAllowed, screenCaptureAllowed })
  const installed = createInstalledAppsCache({ os })
  return {
    ...front,
    isJarnApp,
    isTerminalTarget,
    rememberFrontmostBeforeFocus: () => front.getFrontmostAppInfo({ quiet: true }),
    ...createBrowserUrls({ os, readHelper, axControlAllowed }),
    ...tabs,
    ...createDesktopInventory({ ...front, ...tabs, os, listWindows }),
    ...createWindowsAppLists({ os }),
    ...createWindowsApps({ os }),
    installedAppsCached: () => installed.names(),
    clearInstalledApps: installed.clear,
    focusGuard: new FocusGuardController({
      spawn: () => spawnHelper({ ...helper, os }),
      selfPids: () => [process.pid],
    }),
  }
}

export function installApps(jarn: Jarn): void {
  jarn.apps = createApps(jarn)
  jarn.apps.primeWinDesktopSnapshot()
  jarn.platform.application.on('will-quit', jarn.apps.clearInstalledApps)
  jarn.platform.application.on('will-quit', () => jarn.apps.focusGuard.stop())
}
