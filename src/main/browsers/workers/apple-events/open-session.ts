import type { OsaError } from '../../apple-events/osascript.ts'
import { parseTabList, parseWindowReply } from '../../apple-events/replies.ts'
import {
  closeTabScript,
  closeWindowScript,
  frontWindowTabScript,
  listTabsScript,
  newWindowScript,
  windowBoundsScript,
  windowIdsScript,
} from '../../apple-events/scripts/windows.ts'
import type { BrowserJsTarget } from '../../apple-events/targets.ts'
import { guarded } from '../../page-scripts/worker-scripts.ts'
import type { BrowserWindow, SessionOpening, UserBrowserSession, WorkerSurface } from '../contract.ts'
import { type FrontApp, watchingFront } from '../front-change.ts'
import { createPageSession, type PageSessionDeps } from '../page-session.ts'
import { type BrowserLeases, claimSurface, claimTile } from '../place.ts'
import type { UserBrowserWindowEntry, WindowRegistry } from '../registry/window-registry.ts'
import { type AppleEventsDeps, createAppleEventsDriver, jsOffHint } from './driver.ts'

const OPEN_TIMEOUT_MS = 8000
const SCRIPT_TIMEOUT_MS = 4000
const FIRST_SCRIPT_TIMEOUT_MS = 3000
const BLANK = 'about:blank'

export interface OpeningDeps extends AppleEventsDeps, Omit<PageSessionDeps, 'surface'> {
  registry: WindowRegistry
  leases: BrowserLeases
  frontApp: FrontApp
}

interface Made {
  windowId: number
  tabId: number
  inUserWindow?: true
  /** Opened for a hand-off beside the user. */
  beside?: true
}

export const deniedDetail = (app: string): string => `Jarn is not allowed to control ${app}.`

const log = (line: string) => console.log(`[jarn-user-browser] ${line}`)
const failed = (detail: string): SessionOpening => ({ ok: false, reason: 'window-failed', detail })

/** The user must change a setting before any window can be opened. */
function settingFailure(target: BrowserJsTarget, error: OsaError): SessionOpening | undefined {
  if (error === 'automation-denied') return { ok: false, reason: error, detail: deniedDetail(target.app) }
  return error === 'js-off' ? { ok: false, reason: error, detail: jsOffHint(target) } : undefined
}

/** Opens windows and tabs for workers in Safari and the Chromium browsers. */
export function createAppleEventsOpening(deps: OpeningDeps) {
  const { runBrowserScript, runInTab, registry, leases, frontApp } = deps

  /** Registers, leases and tries what was made. Whatever fails, it is closed again. */
  async function begin(
    surface: WorkerSurface,
    target: BrowserJsTarget,
    pid: number,
    { windowId, tabId, inUserWindow, beside }: Made,
  ): Promise<SessionOpening> {
    const { app, family } = target
    const { workerId, crewId } = surface.link
    const tab = { ...target, windowId, tabId }
    const window: BrowserWindow & BrowserJsTarget = {
      app,
      family,
      pid,
      windowId,
      ...(inUserWindow && { inUserWindow }),
    }
    const entry: UserBrowserWindowEntry = {
      ...window,
      crewId,
      workerId,
      openedAt: Date.now(),
      tabs: [tabId],
      ...(inUserWindow && { firstTab: tabId }),
      ...(beside && { beside }),
    }
    const registered = registry.add(entry)
    async function undo(): Promise<void> {
      const close = inUserWindow ? closeTabScript(tab) : closeWindowScript(target, windowId)
      const closed = await runBrowserScript(close, { timeoutMs: SCRIPT_TIMEOUT_MS })
      // Otherwise the end of the crew or the next start tries again.
      if (closed.ok || closed.error === 'no-tab') registered.remove()
    }

    const leaseKey = inUserWindow ? `browser-tab:${app}:${tabId}` : `browser-window:${app}:${windowId}`
    const lease = claimSurface(leases, leaseKey, surface)
    if (!lease.ok) {
      await undo()
      return failed(lease.line)
    }
    const first = await runInTab(tab, guarded('"ok"'), { timeoutMs: FIRST_SCRIPT_TIMEOUT_MS })
    const refused = first.ok ? undefined : settingFailure(target, first.error)
    if (refused) {
      lease.release()
      await undo()
      return refused
    }

    const place = inUserWindow ? undefined : claimTile(surface)
    if (place?.tile) {
      const { x, y, w, h } = place.tile.rect
      const argv = [x, y, w, h].map((side) => String(Math.round(side)))
      await runBrowserScript(windowBoundsScript(target, windowId, true), {
        argv,
        timeoutMs: SCRIPT_TIMEOUT_MS,
      })
    }
    const driver = createAppleEventsDriver({
      ...deps,
      window,
      firstTab: tabId,
      workerId,
      registered,
      release() {
        lease.release()
        place?.release()
      },
    })
    const session: UserBrowserSession = createPageSession(driver, { ...deps, surface })
    log(
      `opened a ${inUserWindow ? `tab in the user's ${app} front window` : `${app} window`} for ${workerId} (window ${windowId}, tab ${tabId})`,
    )
    return { ok: true, session }
  }

  async function windowIds(target: BrowserJsTarget): Promise<number[] | undefined> {
    const listed = await runBrowserScript(windowIdsScript(target), { timeoutMs: SCRIPT_TIMEOUT_MS })
    return listed.ok ? listed.out.trim().split('\t').map(Number).filter(Boolean) : undefined
  }

  /** A browser that answers too late has often opened the window all the same. */
  async function closeUnreported(target: BrowserJsTarget, before: readonly number[]): Promise<void> {
    for (const windowId of (await windowIds(target)) ?? []) {
      if (before.includes(windowId) || registry.ownWindow({ app: target.app, windowId })) continue
      const tabs = await runBrowserScript(listTabsScript(target, windowId), { timeoutMs: SCRIPT_TIMEOUT_MS })
      const [only, ...others] = tabs.ok ? parseTabList(tabs.out) : []
      if (only?.url !== BLANK || others.length > 0) continue
      await runBrowserScript(closeWindowScript(target, windowId), { timeoutMs: SCRIPT_TIMEOUT_MS })
    }
  }

  async function openWindow(
    surface: WorkerSurface,
    target: BrowserJsTarget,
    pid: number,
    beside: boolean,
  ): Promise<SessionOpening> {
    const { app } = target
    const { workerId } = surface.link
    surface.watch?.noteAction({ workerId, tool: 'browser', action: 'open-window' })
    return watchingFront(frontApp, `opening ${workerId}'s window`, async () => {
      const before = await windowIds(target)
      const made = await runBrowserScript(newWindowScript(target, { behind: true }), {
        argv: [BLANK],
        timeoutMs: OPEN_TIMEOUT_MS,
      })
      if (!made.ok) {
        if (before && made.error === 'timeout') await closeUnreported(target, before)
        return settingFailure(target, made.error) ?? failed(`${app} did not open a window (${made.error}).`)
      }
      const ids = parseWindowReply(made.out)
      if (!ids) return failed(`${app} did not say which window it opened.`)
      if (registry.ownWindow({ app, windowId: ids.windowId }))
        return failed(`${app} answered with a window another Jarn holds.`)
      return begin(surface, target, pid, { ...ids, ...(beside && { beside: true }) })
    })
  }

  /** Adds a tab to the user's front window. Returns undefined when the worker should get a window of its own. */
  async function openInFrontWindow(
    surface: WorkerSurface,
    target: BrowserJsTarget,
    pid: number,
  ): Promise<SessionOpening | undefined> {
    const { app } = target
    const { workerId } = surface.link
    const without = (why: string) => void log(`${workerId}: a new ${app} window, not a tab (${why})`)
    surface.watch?.noteAction({ workerId, tool: 'browser', action: 'open-tab' })
    return watchingFront(frontApp, `opening ${workerId}'s tab`, async () => {
      const skip = registry
        .list()
        .filter((entry) => entry.app === app && !entry.inUserWindow && !entry.beside)
        .map(({ windowId }) => windowId)
      const made = await runBrowserScript(frontWindowTabScript(target, skip), {
        argv: [BLANK],
        timeoutMs: OPEN_TIMEOUT_MS,
      })
      if (!made.ok) {
        return made.error === 'automation-denied'
          ? settingFailure(target, made.error)
          : without(`the tab could not be made: ${made.error}`)
      }
      if (made.out.trim() === 'none')
        return without(`the user has no open, unminimized, non-private ${app} window`)
      const ids = parseWindowReply(made.out)
      if (!ids) return without(`${app} did not say which tab it made`)
      const window = { app, windowId: ids.windowId }
      const isHeld = registry.hasTab(window, ids.tabId)
      const own = registry.ownWindow(window)
      if (isHeld || (own && !own.beside)) {
        if (!isHeld) {
          await runBrowserScript(closeTabScript({ ...target, ...ids }), { timeoutMs: SCRIPT_TIMEOUT_MS })
        }
        return without(`${app} answered with a window another Jarn holds`)
      }
      if (own) {
        log(
          `${workerId}: a tab in the ${app} window an earlier hand-off opened beside the user (window ${ids.windowId}), not another window`,
        )
      }
      return begin(surface, target, pid, { ...ids, inUserWindow: true })
    })
  }

  return async (
    surface: WorkerSurface,
    target: BrowserJsTarget,
    pid: number,
    { inFrontWindow = false } = {},
  ): Promise<SessionOpening> => {
    const beside =
      inFrontWindow && target.family === 'chromium' && (await openInFrontWindow(surface, target, pid))
    return beside || openWindow(surface, target, pid, inFrontWindow)
  }
}
