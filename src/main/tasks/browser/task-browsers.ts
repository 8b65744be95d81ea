/*
 * Wires up what the tasks' browsers have in common and returns the function that creates them for
 * a task. One launcher serves both the tasks' own browsers and the shared host, which is kept per
 * account and shut down on quitting. Chromium's installer runs as a script in a separate host
 * process.
 */
import type { Platform } from '../../../platform/platform.ts'
import type { TaskWindows } from '../../browsers/hand-off/task-windows.ts'
import { JarnBrowserHost } from '../../browsers/own-browser/browser-host.ts'
import { createChromiumLauncher } from '../../browsers/own-browser/launch-chromium.ts'
import { createByHandStarter } from '../../browsers/own-browser/sign-in/sign-in-by-hand.ts'
import type { Toolchain } from '../../desktop/toolchain/toolchain.ts'
import { perAccount } from '../../lifecycle/kept.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import { createBrowserResource } from './browser-resource.ts'
import { installChromium } from './install-chromium.ts'

interface TaskBrowsersDeps {
  platform: Pick<Platform, 'os' | 'screen'>
  lifecycle: Lifecycle
  toolchain: Toolchain
  /** Windows of the user's own browser. */
  windows: TaskWindows
  /** Throws for a path in a folder that the user blocked. */
  assertNotBlocked(path: string): void
}

/** The browsers in which background tasks read and use pages. */
export function createTaskBrowsers(deps: TaskBrowsersDeps) {
  const { platform, lifecycle, toolchain, windows, assertNotBlocked } = deps
  const { os, screen } = platform
  const environment = toolchain.backgroundEnvironment
  const program = {
    settings: process.env,
    environment,
    install: (signal?: AbortSignal) =>
      installChromium({
        launch: (env) => os.startScript('node-script-host', env),
        env: environment(),
        signal,
      }),
  }
  const launch = createChromiumLauncher(program)
  // The type is written out because the initializer refers to `host` itself, which TypeScript
  // can't infer. That callback may run only after the assignment.
  const host: JarnBrowserHost = perAccount(
    lifecycle.keepApart('ownBrowser', { memory: () => host.forgetSignIns() }),
    (folder) =>
      new JarnBrowserHost({
        folder,
        launch,
        startByHand: createByHandStarter({ ...program, os }),
        // Worked out anew at each call, so it follows the pointer to another display.
        userArea: () => screen.displayNearest(screen.pointer()).workArea,
        excludeFromBackup: async (folder) => {
          // `tmutil` exists only on macOS; on other systems this does nothing.
          if (os.name === 'darwin') await os.run('/usr/bin/tmutil', ['addexclusion', folder])
        },
      }),
    (left) => void left.shutdown(),
  )
  // The shutdown is started but its promise is dropped, so this callback doesn't wait for it.
  lifecycle.onCleanUp('will-quit', 'task browsers', () => void host.shutdown())
  return { create: createBrowserResource({ launch, host, windows, assertNotBlocked }) }
}
