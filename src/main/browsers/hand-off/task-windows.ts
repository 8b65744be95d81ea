import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { type HandoffBrowserChoice, worksBesideUser } from '../../../shared/tasks/browser-choice.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import type { LaunchedBrowsers } from '../launch/launched-browsers.ts'
import { openBidiWindow } from '../workers/bidi/driver.ts'
import type { SessionOpening, WorkerSurface } from '../workers/contract.ts'
import { createPageSession, type PageSessionDeps } from '../workers/page-session.ts'
import type { UserBrowsers } from '../workers/user-browsers.ts'
import { type ChooserDeps, createBrowserChooser } from './pick-browser.ts'

const OPEN_TIMEOUT_MS = 10_000

interface TaskWindowsDeps extends Omit<PageSessionDeps, 'surface'> {
  os: Pick<OperatingSystem, 'run'>
  workers: Pick<UserBrowsers, 'openUserBrowserSession' | 'probeUserBrowser'>
  launched: LaunchedBrowsers
  frontApp: ChooserDeps['frontApp']
  defaultBrowser(): string
  /** Offers the user to turn page scripts on. Resolves with whether they are. */
  offerPageScripts(app: string): Promise<boolean>
}

export type TaskWindows = ReturnType<typeof createTaskWindows>

/** Windows of the user's own browser for single background tasks. It starts the browser when it is closed. */
export function createTaskWindows(deps: TaskWindowsDeps) {
  const { os, workers, launched, frontApp, defaultBrowser, offerPageScripts } = deps
  const { pageActsEnabled, validateNavigationUrl } = deps

  return {
    choose: createBrowserChooser({
      probeUserBrowser: workers.probeUserBrowser,
      closedUserBrowser: launched.closedUserBrowser,
      frontApp,
    }),
    frontApp,
    defaultBrowser,
    offerPageScripts,
    isLaunchedFirefox: launched.isLaunchedFirefox,

    /** The task must call `release` at its end, whether the window opened or not. */
    async open(choice: HandoffBrowserChoice, surface: WorkerSurface): Promise<SessionOpening> {
      const { app, launch } = choice
      const { taskId } = surface.holder
      try {
        if (launch === 'firefox' || (app && launched.isLaunchedFirefox(app))) {
          const driver = await openBidiWindow(await launched.launchFirefox(taskId, app))
          const session = createPageSession(driver, { surface, pageActsEnabled, validateNavigationUrl })
          return { ok: true, session }
        }
        if (app && launch) await launched.launchApp(taskId, app)
        else if (app) await launched.join(taskId, app)
      } catch (error) {
        const detail = `the user's ${app ?? 'browser'} could not be launched (${messageOf(error)})`
        return { ok: false, reason: 'window-failed', detail }
      }
      return workers.openUserBrowserSession(surface, { inFrontWindow: worksBesideUser(choice) })
    },

    /** Quits the browser that was started for the task, unless somebody uses it. Call after the window has closed. */
    release: (taskId: string): Promise<void> => launched.release(taskId),

    /** Shows the user a page in their browser. It comes to the front. */
    async showInFront(app: string, address: string): Promise<boolean> {
      const url = URL.parse(address)
      if (!url || !/^https?:$/.test(url.protocol) || url.username || url.password) return false
      const opened = os.run('/usr/bin/open', ['-a', app, url.href], { timeoutMs: OPEN_TIMEOUT_MS })
      return opened.then(
        ({ code }) => code === 0,
        () => false,
      )
    },
  }
}
