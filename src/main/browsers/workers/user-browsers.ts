import { createSerialQueue } from '../../../shared/util/serial-queue.ts'
import { createAppleEventsOpening, type OpeningDeps } from './apple-events/open-session.ts'
import type { SessionOpening, UserBrowserSession, WorkerSurface } from './contract.ts'
import { createFirefoxOpening } from './firefox/open-session.ts'
import { createBrowserProbe, type ProbeDeps } from './probe.ts'
import { createWindowRecovery } from './registry/recover-window.ts'
import type { UserBrowserWindowEntry } from './registry/window-registry.ts'

export type UserBrowsers = ReturnType<typeof createUserBrowsers>

/** Gives background workers windows and tabs of their own in the user's default browser, and closes what they leave. */
export function createUserBrowsers(deps: OpeningDeps & ProbeDeps) {
  const { registry, runningApps } = deps
  const probeUserBrowser = createBrowserProbe(deps)
  const openWithAppleEvents = createAppleEventsOpening(deps)
  const openFirefox = createFirefoxOpening({ ...deps, ax: deps.firefoxAx })
  const recover = createWindowRecovery(deps)
  /** Two openings at once in one browser could not tell their windows apart. */
  const queues = new Map<string, ReturnType<typeof createSerialQueue>>()
  /** With their crews. */
  const live = new Map<UserBrowserSession, string>()

  function track(session: UserBrowserSession, crewId: string): UserBrowserSession {
    live.set(session, crewId)
    return {
      get window() {
        return session.window
      },
      tool: session.tool,
      currentUrl: session.currentUrl,
      captureWindowId: session.captureWindowId,
      close: () => session.close().finally(() => live.delete(session)),
      leave() {
        session.leave()
        live.delete(session)
      },
    }
  }

  async function closeLive(crewId?: string): Promise<void> {
    for (const [session, owner] of live) {
      if (crewId !== undefined && owner !== crewId) continue
      await session.close().catch(() => {})
      live.delete(session)
    }
  }

  async function recoverAll(entries: readonly UserBrowserWindowEntry[]): Promise<void> {
    if (entries.length === 0) return
    const apps = await runningApps({ fresh: true }).catch(() => null)
    if (!apps) return
    for (const entry of entries) {
      const { app, pid, windowId, workerId } = entry
      // A browser that has restarted may have given the window's id to one of the user's.
      const isSameBrowser = pid > 0 && apps.some((each) => each.name === app && each.pid === pid)
      const outcome = isSameBrowser
        ? await recover(entry).catch((error: Error) => error)
        : 'is gone with its browser'
      // A window that could not be closed stays registered for the next attempt.
      if (typeof outcome === 'string') registry.forget(entry)
      console.log(
        `[jarn-user-browser] recovery: ${app} window ${windowId} of ${workerId} ${typeof outcome === 'string' ? outcome : outcome.message}`,
      )
    }
  }

  return {
    probeUserBrowser,

    /** With `inFrontWindow` the worker gets a tab at the end of the user's front window, where that is possible. */
    async openUserBrowserSession(
      surface: WorkerSurface,
      options: { inFrontWindow?: boolean } = {},
    ): Promise<SessionOpening> {
      const probe = await probeUserBrowser()
      if (!probe.ok) return probe
      const { app, pid, target } = probe
      const queue = queues.get(app) ?? createSerialQueue()
      queues.set(app, queue)
      const opened = await queue(() =>
        target ? openWithAppleEvents(surface, target, pid, options) : openFirefox(surface, app, pid),
      )
      return opened.ok ? { ok: true, session: track(opened.session, surface.link.crewId) } : opened
    },

    async closeCrewBrowserWindows(crewId: string): Promise<void> {
      await closeLive(crewId)
      await recoverAll(registry.leftBy(crewId))
    },

    /** Closes also what an earlier run of the application has left. */
    async closeAllCrewBrowserWindows(): Promise<void> {
      await closeLive()
      await recoverAll(registry.leftBy())
    },

    /** The workers' own windows of a browser, which are none of the user's. */
    crewWindowIds: (app: string): number[] =>
      registry
        .list()
        .filter((entry) => entry.app === app && !entry.inUserWindow)
        .map(({ windowId }) => windowId),
  }
}
