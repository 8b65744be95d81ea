import type { Platform } from '../../../platform/platform.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import { axControlAllowed, screenCaptureAllowed } from '../../storage/privacy-gate.ts'
import { createReadHelper } from '../accessibility/helper-reads.ts'
import { isTerminalTarget } from '../focus/app-keys.ts'
import { FocusGuardController, spawnHelper } from '../focus/focus-guard.ts'
import { createFocusOwner } from '../focus/focus-owner.ts'
import { createFrontApps } from '../focus/frontmost.ts'
import { createJarnAppTest } from '../focus/own-app.ts'
import type { Helper } from '../helper/install.ts'
import { isPrivateWindow, isSensitiveApp } from '../perception/privacy/sensitive-screen.ts'
import type { Windows } from '../windows/install.ts'
import { registerAppIcons } from './app-icons.ts'
import { createAutomationDecisions } from './automation-decisions.ts'
import { createBrowserTabs } from './browser-tabs.ts'
import { createBrowserUrls } from './browser-url.ts'
import { createDesktopInventory } from './desktop-inventory.ts'
import { createInstalledAppsCache } from './installed-apps-cache.ts'
import { registerInventoryIpc } from './inventory-ipc.ts'
import type { NamedAppWindowDeps } from './named-app-window.ts'
import { newWindowOpenCommand } from './new-window-command.ts'
import { createUrlOpener } from './open-url.ts'
import { createWindowsAppLists } from './windows-app-lists.ts'
import { createWindowsApps } from './windows-apps.ts'

interface AppsDeps {
  platform: Platform
  lifecycle: Lifecycle
  helper: Helper
  windows: Windows
  appKnowledge: { cachedAppVersion(bundle: string): string }
  captureWindow: NamedAppWindowDeps['captureWindow']
}

export type Apps = ReturnType<typeof installApps>

/** Which applications are installed and running, which one is in front, and which one the user was in. */
export function installApps({ platform, lifecycle, helper, windows, appKnowledge, captureWindow }: AppsDeps) {
  const { application, images, messages, os } = platform
  const { helperFor, runHelper, runHelperOnce, trackHelperChild, helperShutdownBegun } = helper
  const { listWindows } = windows
  const isJarnApp = createJarnAppTest({ os, application })
  const front = createFrontApps({
    os,
    runHelper,
    listWindows,
    isJarnApp,
    cachedAppVersion: appKnowledge.cachedAppVersion,
  })
  const readHelper = createReadHelper({ runHelper, axControlAllowed })
  const tabs = createBrowserTabs({ os, readHelper, runHelperOnce, axControlAllowed, screenCaptureAllowed })
  const isAutomationDecided = createAutomationDecisions({
    runHelper,
    runningAppsDetailed: front.runningAppsDetailed,
  })
  const urls = createBrowserUrls({ os, readHelper, axControlAllowed, isAutomationDecided })
  const inventory = createDesktopInventory({
    os,
    listWindows,
    browserWindows: tabs.browserWindows,
    runningAppsDetailed: front.runningAppsDetailed,
  })
  const installed = createInstalledAppsCache({ os })
  const focusGuard = new FocusGuardController({
    spawn: () =>
      spawnHelper({
        os,
        axBinaryPath: () => helperFor('focus-guard'),
        trackHelperChild,
        helperShutdownBegun,
      }),
    selfPids: () => [process.pid],
  })
  const windowsApps = createWindowsApps({ os })
  const openExternalUrl = createUrlOpener({
    os,
    resolveOpenBrowser: front.resolveOpenBrowser,
    resolveWindowsApp: windowsApps.resolveWindowsApp,
    newWindowOpenCommand,
  })
  const apps = {
    ...front,
    ...createFocusOwner(),
    countedApp: helper.countedApp,
    isJarnApp,
    isTerminalTarget,
    isAutomationDecided,
    rememberFrontmostBeforeFocus: () => front.getFrontmostAppInfo({ quiet: true }),
    // biome-ignore lint/nursery/noMisusedPromises: an object, which Biome mistakes for the result of its async method
    ...urls,
    ...tabs,
    ...inventory,
    ...createWindowsAppLists({ os }),
    // biome-ignore lint/nursery/noMisusedPromises: an object, which Biome mistakes for the result of its async method
    ...windowsApps,
    openExternalUrl,
    installedAppsCached: () => installed.names(),
    clearInstalledApps: installed.clear,
    focusGuard,
  }

  lifecycle.onStart('apps', () => {
    registerAppIcons({ messages, os, fileIcon: images.fileIcon, ...apps })
    registerInventoryIpc({
      messages,
      os,
      listWindows,
      installedApps: apps.installedAppsCached,
      runningAppsDetailed: apps.runningAppsDetailed,
      getFrontmostAppInfo: apps.getFrontmostAppInfo,
      desktopInventory: apps.desktopInventory,
      openBrowserTabs: apps.openBrowserTabs,
      frontmostBrowserUrl: apps.frontmostBrowserUrl,
      isSensitiveApp,
      isPrivateWindow,
      captureWindow,
    })
    apps.primeWinDesktopSnapshot()
    void apps.refreshNativeApps()
  })
  lifecycle.onCleanUp('will-quit', 'apps', installed.clear)
  lifecycle.onCleanUp('will-quit', 'apps', () => focusGuard.stop())
  return apps
}
