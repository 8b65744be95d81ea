/*
 * Wires the readers of other applications' interfaces into one flat object. A single
 * permission-checked `readHelper` is made from the general helper, the daemon's operations come
 * from the Mac backend, and the factories receive these together with the permission check and the
 * error reporting. Lookups that belong to other modules, such as running applications and key
 * presses, are passed in as functions.
 */
import type { Platform } from '../../../platform/platform.ts'
import { reportError } from '../../logging/error-reports.ts'
import { axControlAllowed } from '../../storage/privacy-gate.ts'
import type { Apps } from '../apps/install.ts'
import { canonicalBrowserApp } from '../focus/browsers.ts'
import type { Helper } from '../helper/install.ts'
import type { Input } from '../input/install.ts'
import { createDumpReader } from './dump-reader.ts'
import { createFocusedElementReader } from './focused-element.ts'
import { createFrontWindowReader } from './front-window.ts'
import { createReadHelper } from './helper-reads.ts'
import { createPointQueries } from './point-queries.ts'
import { createSelectedTextReader } from './selected-text.ts'
import { createStableHandles } from './stable-handles.ts'
import { createTerminalTextReader } from './terminal-text.ts'

interface AccessibilityDeps {
  platform: Platform
  helper: Helper
  apps: Apps
  input: Input
}

/**
 * Derived from the returned object, so a reader that is added below appears in the type by itself.
 */
export type Accessibility = ReturnType<typeof installAccessibility>

/** Reads the accessibility trees of other applications, and keeps stable handles to their elements. */
export function installAccessibility({ platform, helper, apps, input }: AccessibilityDeps) {
  const { clipboard, os, permissions, screen } = platform
  const { axBinaryPath, runHelper, runHelperOnce } = helper
  // The check is made again at each read, so switching it off takes effect without a new install.
  const readHelper = createReadHelper({ runHelper, axControlAllowed })
  const { ax, app } = helper.getMacDaemonStack().backend
  // `runHelperOnce` does not pass through `readHelper` and its check, so its users need
  // `axControlAllowed` as well.
  const common = { os, readHelper, runHelperOnce, axControlAllowed, reportError }
  return {
    ...createDumpReader({
      ...common,
      // Wrapped in a function, so the permission is looked up when it is needed and not fixed at
      // install time.
      accessibilityTrusted: () => permissions.trustedForAccessibility(false),
      // An empty canonical name means that it is no browser. This `app` is a name and hides the
      // daemon's `app` above.
      isBrowser: (app) => canonicalBrowserApp(app) !== '',
      pointer: screen.pointer,
    }),
    readFocusedElement: createFocusedElementReader({ ...common, focusedElement: ax.focusedElement }),
    frontWindowRect: createFrontWindowReader({ ...common, frontWindow: app.frontWindow }),
    getTerminalText: createTerminalTextReader({
      ...common,
      axBinaryPath,
      terminalText: ax.terminalText,
      runningAppsDetailed: apps.runningAppsDetailed,
    }),
    // biome-ignore lint/nursery/noMisusedPromises: an object, which Biome mistakes for the result of its async method
    ...createSelectedTextReader({
      ...common,
      clipboard,
      selection: ax.selection,
      getFrontmostAppInfo: apps.getFrontmostAppInfo,
      getLastUserFrontmostApp: apps.getLastUserFrontmostApp,
      isJarnApp: apps.isJarnApp,
      synthCopyKeystroke: async () => (await input.pressKeyCombo('cmd+c')).ok,
      async pidOfRunningApp(name) {
        const running = await apps.runningAppsDetailed()
        // The name must match exactly, including case. With several processes of one name the
        // first in the list wins, and no match gives null.
        return running.find((each) => each.name === name)?.pid ?? null
      },
    }),
    ...createPointQueries({ ...common, hitTest: ax.hitTest, axSemantic: ax.axSemantic }),
    ...createStableHandles(),
  }
}
