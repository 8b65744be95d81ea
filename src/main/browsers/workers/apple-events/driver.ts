import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import type { DesktopWindows } from '../../../desktop/windows/desktop-windows.ts'
import { sidesOf } from '../../../desktop/windows/frame.ts'
import type { OsaError, RunBrowserScript } from '../../apple-events/osascript.ts'
import { parseTabList } from '../../apple-events/replies.ts'
import {
  closeTabScript,
  closeWindowScript,
  listTabsScript,
  navigateTabScript,
  newTabScript,
  showTabScript,
  windowBoundsScript,
} from '../../apple-events/scripts/windows.ts'
import type { TabRunner } from '../../apple-events/tab-runner.ts'
import type { BrowserJsTarget, BrowserTabRef } from '../../apple-events/targets.ts'
import { waitPageReady } from '../../apple-events/wait-page-ready.ts'
import { leavePageJs, unlessLeftJs } from '../../page-scripts/worker-scripts.ts'
import { captureWindow } from '../capture-window.ts'
import { BrowserRefusal, type BrowserWindow, type TabDriver, type WorkerTab } from '../contract.ts'
import * as lines from '../lines.ts'
import type { RegisteredWindow } from '../registry/window-registry.ts'
import { createSameBrowserCheck, type RunningApps } from './same-browser.ts'

const SCRIPT_TIMEOUT_MS = 4000
const CLOSE_TIMEOUT_MS = 5000
const PROBE_TIMEOUT_MS = 1500
const SETTLE_MS = 8000
const FRAME_TOLERANCE = 4
const BLANK = 'about:blank'

export const jsOffHint = ({ app, family }: BrowserJsTarget): string =>
  `Turn on "Allow JavaScript from Apple Events" in ${app} (${family === 'safari' ? 'Settings > Developer' : 'View > Developer'}).`

/** Safari names a tab by its place in the window, which shifts when an earlier tab closes. */
interface Tab extends WorkerTab {
  id: number
}

export interface AppleEventsDeps {
  os: Pick<OperatingSystem, 'run'>
  runBrowserScript: RunBrowserScript
  runInTab: TabRunner['runInTab']
  runningApps: RunningApps
  listWindows: DesktopWindows['listWindows']
}

interface WorkerWindow extends AppleEventsDeps {
  window: BrowserWindow & BrowserJsTarget
  firstTab: number
  workerId: string
  registered: RegisteredWindow
  /** Gives back the lease and the place on the screen. */
  release(): void
}

/** Reaches a worker's tabs in Safari or a Chromium browser. It only ever names windows and tabs by their ids. */
export function createAppleEventsDriver(deps: WorkerWindow): TabDriver<Tab> {
  const { os, runBrowserScript, runInTab, runningApps, listWindows, window, workerId, registered } = deps
  const { app, family, windowId, inUserWindow } = window
  const isSafari = family === 'safari'
  const isSameBrowser = createSameBrowserCheck(window, runningApps)
  const firstTab: Tab = { id: deps.firstTab }
  const tabs = new Set([firstTab])
  let isGone = false
  let isClosing = false
  let serverId: number | undefined

  const log = (line: string) => console.log(`[jarn-user-browser] ${line}`)
  const refOf = ({ id }: Tab): BrowserTabRef => ({ app, family, windowId, tabId: id })
  const recordTabs = () => registered.update({ tabs: [...tabs].map(({ id }) => id) })

  /** A window that could not be closed stays registered, so that the end of the crew or the next start tries again. */
  function release({ isClosed = true } = {}): void {
    isGone = true
    if (isClosed) registered.remove()
    deps.release()
  }

  async function checkBrowser(): Promise<void> {
    if (isGone) throw new BrowserRefusal(lines.closedLine(inUserWindow))
    if (await isSameBrowser()) return
    log(
      `${app} is not the process that opened ${workerId}'s window any more; the window is dropped, never touched`,
    )
    release()
    throw new BrowserRefusal(lines.restartedLine(app))
  }

  async function run(script: string, argv: readonly string[] = []): Promise<string> {
    await checkBrowser()
    const result = await runBrowserScript(script, { argv, timeoutMs: SCRIPT_TIMEOUT_MS })
    if (result.ok) return result.out
    throw new BrowserRefusal(
      result.error === 'no-tab'
        ? 'That tab or the worker window is gone. Use browser list.'
        : `The browser did not answer (${result.error}).`,
    )
  }

  async function timeoutLine(tab: Tab): Promise<string> {
    const again = await runInTab(refOf(tab), '1', { timeoutMs: PROBE_TIMEOUT_MS })
    return !again.ok && again.error === 'timeout'
      ? lines.notMouseFreeLine(
          `The page in the ${app} window is showing a dialog that blocks page scripts, and answering it needs the real cursor`,
        )
      : lines.MAYBE_ACTED
  }

  async function failureLine(error: OsaError, tab: Tab): Promise<string> {
    if (error === 'js-off') return `JavaScript from Apple Events is off. ${jsOffHint(window)}`
    if (error === 'automation-denied') return `Jarn is no longer allowed to control ${app}.`
    if (error === 'no-tab') return 'That tab is gone. Use browser list.'
    return error === 'timeout' ? timeoutLine(tab) : `The page script failed (${error}).`
  }

  async function evaluate(tab: Tab, script: string, timeoutMs: number): Promise<string> {
    await checkBrowser()
    const result = await runInTab(refOf(tab), script, { timeoutMs })
    if (result.ok) return result.value
    throw new BrowserRefusal(await failureLine(result.error, tab))
  }

  /** In Safari: whether the tab at this place still shows what the worker has read there. */
  async function provesItself(tab: Tab): Promise<boolean> {
    const { identity } = tab
    if (!identity) return false
    const proof = await runInTab(refOf(tab), '1', { identity, timeoutMs: PROBE_TIMEOUT_MS })
    return proof.ok && Number(proof.value) === 1
  }

  const listAll = async () => parseTabList(await run(listTabsScript(window, windowId)))

  async function windowOnScreen(): Promise<number | undefined> {
    const [x, y, w, h] = (await run(windowBoundsScript(window, windowId))).trim().split(/\s+/).map(Number)
    const bounds = [x, y, w, h]
    const listed = await listWindows({ fresh: true, quiet: true }).catch(() => null)
    const matches = (listed?.windows ?? []).filter(
      (each) =>
        (each.pid === window.pid || each.app === app) &&
        sidesOf(each).every((side, at) => Math.abs(side! - bounds[at]!) <= FRAME_TOLERANCE),
    )
    return matches.length === 1 ? matches[0]!.id : undefined
  }

  async function findServerId(): Promise<number | undefined> {
    serverId ??= await windowOnScreen()
    return serverId
  }

  /** Safari's highest places first, so that the lower ones stay right. */
  async function closeOwnTabs(open: ReadonlySet<number>): Promise<{ closed: number; failed: number }> {
    let [closed, failed] = [0, 0]
    for (const tab of [...tabs].toSorted((one, other) => other.id - one.id)) {
      const isOwn = isSafari ? await provesItself(tab) : open.has(tab.id)
      if (!isOwn) continue
      const result = await runBrowserScript(closeTabScript(refOf(tab)), { timeoutMs: SCRIPT_TIMEOUT_MS })
      if (result.ok) closed++
      else if (result.error !== 'no-tab') failed++
    }
    return { closed, failed }
  }

  /**
   * The window closes only while it holds nothing but the worker's tabs. Returns false when something stayed open that
   * a later attempt could close.
   */
  async function closeWorkerTabs(): Promise<boolean> {
    if (!(await isSameBrowser())) {
      log(`${app} restarted or quit; ${workerId}'s window id is not closed`)
      return true
    }
    const listing = await runBrowserScript(listTabsScript(window, windowId), { timeoutMs: SCRIPT_TIMEOUT_MS })
    if (!listing.ok) {
      if (listing.error === 'no-tab') return true
      log(`could not list the tabs of ${workerId}'s window (${listing.error}); it is left open`)
      return false
    }
    const listed = parseTabList(listing.out)
    const open = new Set(listed.map(({ tabId }) => tabId))
    const own = new Set([...tabs].map(({ id }) => id))
    const isShared = isSafari
      ? open.size > own.size
      : listed.some(({ tabId, url }) => !own.has(tabId) && url !== BLANK)
    if (inUserWindow || isShared) {
      const { closed, failed } = await closeOwnTabs(open)
      log(
        inUserWindow
          ? `closed ${closed} of ${workerId}'s own tab(s) in the user's ${app} window (window ${windowId}); the window and the user's tabs stay`
          : `${workerId}'s ${app} window holds tabs it did not open: closed its own ${closed} tab(s) and left the window`,
      )
      return failed === 0
    }
    const result = await runBrowserScript(closeWindowScript(window, windowId), {
      timeoutMs: CLOSE_TIMEOUT_MS,
    })
    if (result.ok || result.error === 'no-tab') return true
    log(`closing the ${app} window of ${workerId} failed (${result.error})`)
    return false
  }

  return {
    window,
    firstTab,

    checkOwned() {
      if (isGone) throw new BrowserRefusal(lines.closedLine(inUserWindow))
      if (!registered.isHeld()) throw new BrowserRefusal(lines.NOT_OWNED)
    },

    async checkTab(tab) {
      if (!isSafari || (await listAll()).length === tabs.size || (await provesItself(tab))) return
      throw new BrowserRefusal(
        'This window now holds tabs this worker did not open, so its pages cannot be told apart from them. Do not use this page again; report what is left.',
      )
    },

    async listTabs() {
      const open = new Map((await listAll()).map((tab) => [tab.tabId, tab]))
      for (const tab of tabs) if (!open.has(tab.id)) tabs.delete(tab)
      recordTabs()
      return new Map([...tabs].map((tab) => [tab, open.get(tab.id)!]))
    },

    async createTab() {
      const id = Number((await run(newTabScript(window, windowId), [BLANK])).trim())
      if (!(Number.isInteger(id) && id > 0)) throw new BrowserRefusal('The browser did not make the tab.')
      const tab = { id }
      if (isGone || isClosing) {
        await runBrowserScript(closeTabScript(refOf(tab)), { timeoutMs: SCRIPT_TIMEOUT_MS })
        throw new BrowserRefusal(lines.closedLine(inUserWindow))
      }
      tabs.add(tab)
      recordTabs()
      return tab
    },

    async navigate(tab, url) {
      await checkBrowser()
      // The old page stays until the new one answers, and must not pass for it.
      await runInTab(refOf(tab), leavePageJs(url), { timeoutMs: PROBE_TIMEOUT_MS })
      await run(navigateTabScript(refOf(tab)), [url])
      const runInNewPage: TabRunner['runInTab'] = (ref, js, options) =>
        runInTab(ref, unlessLeftJs(js), options)
      await waitPageReady({ runInTab: runInNewPage }, refOf(tab), { capMs: SETTLE_MS })
    },

    async closeTab(tab) {
      await run(closeTabScript(refOf(tab)))
      tabs.delete(tab)
      if (isSafari) for (const other of tabs) if (other.id > tab.id) other.id--
      recordTabs()
    },

    evaluate,
    pictureType: 'jpeg',

    async capture(tab, file) {
      if (tabs.size > 1 && Number((await run(showTabScript(refOf(tab)))).trim()) !== tab.id) {
        throw new BrowserRefusal(
          'The window shows another of its pages, so this one cannot be captured; use browser inspect to read it.',
        )
      }
      const id = await findServerId()
      if (id === undefined) {
        throw new BrowserRefusal(
          'The worker window could not be told apart on screen for a capture; use browser inspect to read the page.',
        )
      }
      await captureWindow(os, id, file)
    },

    captureWindowId: async () => (registered.isHeld() ? findServerId().catch(() => undefined) : undefined),

    async close() {
      if (isGone) return
      isClosing = true
      const isClosed = await closeWorkerTabs()
      release({ isClosed })
      if (!isClosed) return
      const what = inUserWindow ? `tab in the user's ${app} window` : `${app} window`
      log(`closed the ${what} of ${workerId}`)
    },

    leave() {
      if (!isGone) release()
    },
  }
}
