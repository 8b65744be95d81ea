import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { RunBrowserScript } from '../apple-events/osascript.ts'
import { browserJsTarget } from '../apple-events/targets.ts'
import { createAppleEventsBrowsers } from './apple-events-browser.ts'
import { createHiddenApps } from './hidden-apps.ts'
import { createUserFirefox } from './user-firefox.ts'

/** The user's default browser, which is installed and not running. */
export interface ClosedBrowser {
  app: string
  kind: 'firefox' | 'applescript'
}

interface LaunchedBrowsersDeps {
  os: Pick<OperatingSystem, 'name' | 'run' | 'homeFolder'>
  /** The file that tells the next start what a crash has left. */
  recordPath: string
  runBrowserScript: RunBrowserScript
  defaultBrowser(): string
  isInstalled(app: string): Promise<boolean>
  isRunning(app: string): Promise<boolean>
  /** Whether the application is in front or has a visible window. */
  isSeen(app: string): Promise<boolean>
}

export type LaunchedBrowsers = ReturnType<typeof createLaunchedBrowsers>

const kindOf = (app: string): ClosedBrowser['kind'] | undefined => {
  // Zen or a newer edition would open Firefox's own profile, which Firefox may refuse afterwards.
  if (app === 'Firefox') return 'firefox'
  return browserJsTarget(app) ? 'applescript' : undefined
}

/** The user's browsers that Jarn has started for tasks. A holder is the id of a task. */
export function createLaunchedBrowsers(deps: LaunchedBrowsersDeps) {
  const { os, recordPath, runBrowserScript, defaultBrowser, isInstalled, isRunning, isSeen } = deps
  const hidden = createHiddenApps({ os, isSeen })
  const firefox = createUserFirefox({ hidden, home: os.homeFolder, recordPath })
  const others = createAppleEventsBrowsers({ hidden, runBrowserScript, isRunning })

  return {
    /** Returns undefined when there is nothing to start. A Firefox that runs for other tasks can be joined. */
    async closedUserBrowser(): Promise<ClosedBrowser | undefined> {
      const app = defaultBrowser()
      const kind = app ? kindOf(app) : undefined
      if (os.name !== 'darwin' || !kind) return undefined
      if (firefox.launched()?.app === app) return { app, kind }
      const isClosed = await Promise.all([isInstalled(app), isRunning(app)]).then(
        ([installed, running]) => installed && !running,
        () => false,
      )
      return isClosed ? { app, kind } : undefined
    },

    /**
     * Whether the browser runs without Jarn having started it. Such a browser must not be launched: it would be quit after
     * the task. What can't be told counts as the user's.
     */
    async isOpenedByUser(app: string): Promise<boolean> {
      if (firefox.isStarting() || firefox.launched()?.app === app || others.isLaunched(app)) return false
      return isRunning(app).catch(() => true)
    },

    launchUserFirefox: firefox.launchUserFirefox,
    launchUserAppleScriptBrowser: others.launchUserAppleScriptBrowser,
    /** For the start of the application: ends what a crash has left running. */
    recover: firefox.recover,
    isLaunchedFirefox: (app: string): boolean => firefox.launched()?.app === app,

    /** Returns whether the browser runs for tasks. The holder must then release it. */
    async joinLaunchedUserBrowser(holder: string, app: string): Promise<boolean> {
      if (firefox.launched()?.app !== app) return others.join(holder, app)
      await firefox.launchUserFirefox(holder, app)
      return true
    },

    async releaseLaunchedUserBrowser(holder: string): Promise<void> {
      await Promise.all([firefox.releaseUserFirefox(holder), others.releaseUserAppleScriptBrowser(holder)])
    },
  }
}
