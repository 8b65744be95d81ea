import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { type HandoffBrowserChoice, worksBesideUser } from '../../../shared/tasks/browser-choice.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import type { LaunchedBrowsers } from '../launch/launched-browsers.ts'
import { openFirefoxBidiWindow } from '../workers/bidi/driver.ts'
import type { SessionOpening, WorkerSurface } from '../workers/contract.ts'
import { createPageSession, type PageSessionDeps } from '../workers/page-session.ts'
import type { UserBrowsers } from '../workers/user-browsers.ts'
import { type ChooserDeps, createBrowserChooser } from './pick-browser.ts'

const OPEN_TIMEOUT_MS = 10_000
const QUIT_WAIT_MS = 3000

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
  /** By the ids of their tasks. */
  const openings = new Map<string, Promise<SessionOpening>>()

  async function openSession(choice: HandoffBrowserChoice, surface: WorkerSurface): Promise<SessionOpening> {
    const { app } = choice
    // The user may have opened the browser since it was chosen.
    const launch = app && (await launched.isOpenedByUser(app)) ? undefined : choice.launch
    const { taskId } = surface.holder
    try {
      if (launch === 'firefox' || (app && launched.isLaunchedFirefox(app))) {
        const firefox = await launched.launchUserFirefox(taskId, app)
        const driver = await openFirefoxBidiWindow(firefox, surface.link.workerId)
        const session = createPageSession(driver, { surface, pageActsEnabled, validateNavigationUrl })
        return { ok: true, session }
      }
      if (app && launch) await launched.launchUserAppleScriptBrowser(taskId, app)
      else if (app) await launched.joinLaunchedUserBrowser(taskId, app)
    } catch (error) {
      const detail = `the user's ${app ?? 'browser'} could not be launched (${messageOf(error)})`
      return { ok: false, reason: 'window-failed', detail }
    }
    return workers.openUserBrowserSession(surface, { inFrontWindow: worksBesideUser(choice) })
  }

  async function release(taskId: string): Promise<void> {
    openings.delete(taskId)
    await launched.releaseLaunchedUserBrowser(taskId)
  }

  return {
    handoffBrowserFor: createBrowserChooser({
      probeUserBrowser: workers.probeUserBrowser,
      closedUserBrowser: launched.closedUserBrowser,
      frontApp,
    }),
    frontApp,
    defaultBrowser,
    offerPageScripts,
    isLaunchedFirefox: launched.isLaunchedFirefox,
    isOpenedByUser: launched.isOpenedByUser,
    closedUserBrowser: launched.closedUserBrowser,

    /** The task must call `release` at its end, whether the window opened or not. */
    open(choice: HandoffBrowserChoice, surface: WorkerSurface): Promise<SessionOpening> {
      const opening = openSession(choice, surface)
      openings.set(surface.holder.taskId, opening)
      return opening
    },

    /** Quits the browser that was started for the task, unless somebody uses it. Call after the window has closed. */
    release,

    /** Before the application quits, while its helpers still run. */
    async beforeQuit(): Promise<void> {
      async function end([taskId, opening]: [string, Promise<SessionOpening>]): Promise<void> {
        const opened = await opening.catch(() => undefined)
        if (opened?.ok) await opened.session.close().catch(() => {})
        // A browser may have been started for a window that did not open.
        await release(taskId)
      }
      await settledWithin(Promise.allSettled([...openings].map(end)), QUIT_WAIT_MS, undefined)
    },

    /** Shows the user a page in their browser. It comes to the front. */
    async openInUserBrowserFront(app: string, address: string): Promise<boolean> {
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
