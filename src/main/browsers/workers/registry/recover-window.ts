/*
 * Turns one registry entry into a line that says what became of it. Firefox gets a single close
 * request with the recorded address, and the helper's error is put into words. For Safari and
 * Chromium the open tabs are listed first and compared with the recorded ones, which decides
 * between closing the window, closing single tabs and leaving everything. The recorded process id
 * is not compared with the running browser here, so the caller must do that first.
 */
import type { RunBrowserScript } from '../../apple-events/osascript.ts'
import { parseTabList } from '../../apple-events/replies.ts'
import { closeTabScript, closeWindowScript, listTabsScript } from '../../apple-events/scripts/windows.ts'
import { errorOf, type FirefoxAx, isWindowGone } from '../firefox/helper.ts'
import type { UserBrowserWindowEntry } from './window-registry.ts'

const SCRIPT_TIMEOUT_MS = 4000
const CLOSE_TIMEOUT_MS = 5000
const FIREFOX_TIMEOUT_MS = 6000

interface RecoveryDeps {
  runBrowserScript: RunBrowserScript
  firefoxAx: FirefoxAx
}

const FOREIGN_TABS = 'left open (it holds tabs the worker did not open)'

/**
 * Closes what a worker has left in a browser that still runs as the same process, and returns what became of it. It closes
 * nothing that may be the user's. Rejects with the outcome when a later attempt may succeed.
 */
export function createWindowRecovery({ runBrowserScript, firefoxAx }: RecoveryDeps) {
  // An error reply becomes a final outcome here and is not thrown, unlike a failed listing or
  // window close in `recoverTabs`.
  async function recoverFirefox({ pid, windowId, url }: UserBrowserWindowEntry): Promise<string> {
    if (!url) return 'left open (its page was not recorded)'
    const reply = await firefoxAx('close', { pid, windowId, url }, FIREFOX_TIMEOUT_MS)
    if (reply.ok) return 'closed'
    if (isWindowGone(reply)) return 'already closed'
    const error = errorOf(reply)
    if (error === 'foreign-tabs') return FOREIGN_TABS
    return error === 'page-changed'
      ? 'left open (it shows a page the worker did not leave)'
      : `left open (${error})`
  }

  async function recoverTabs(entry: UserBrowserWindowEntry, family: 'safari' | 'chromium'): Promise<string> {
    const { app, windowId, tabs, inUserWindow } = entry
    const target = { app, family }
    // The registry also reads a damaged tab list as empty, so an empty list proves nothing about
    // whose tabs these are.
    if (tabs.length === 0) return 'left open (its tabs were not recorded)'
    if (inUserWindow && family === 'safari')
      return "left open (a tab in the user's window that cannot be proven)"
    const listing = await runBrowserScript(listTabsScript(target, windowId), { timeoutMs: SCRIPT_TIMEOUT_MS })
    if (!listing.ok) {
      if (listing.error === 'no-tab') return 'already closed'
      // Thrown, not returned, because the window may still be there and a later attempt may list
      // it.
      throw new Error(`left open (its tabs could not be listed: ${listing.error})`)
    }
    const open = parseTabList(listing.out).map(({ tabId }) => tabId)
    const own = open.filter((tab) => tabs.includes(tab))
    // Safari can only be judged by count: with [1, 2] recorded, three open tabs mean one is
    // foreign. Chromium is judged by id: with [11, 12] recorded and [12, 40] open the counts
    // agree, but only 12 is the worker's, so the window is shared.
    const isShared = family === 'safari' ? open.length > tabs.length : own.length < open.length
    if (!inUserWindow && !isShared) {
      const closed = await runBrowserScript(closeWindowScript(target, windowId), {
        timeoutMs: CLOSE_TIMEOUT_MS,
      })
      if (closed.ok) return closed.out.trim() || 'closed'
      throw new Error(`not closed (${closed.error})`)
    }
    // Safari's tabs have only their places, which the user's tabs have shifted.
    if (family === 'safari') return FOREIGN_TABS
    // Only Chromium gets here. Its ids do not shift when a neighbour closes, so the list made
    // before the loop stays usable.
    for (const tabId of own) {
      await runBrowserScript(closeTabScript({ ...target, windowId, tabId }), { timeoutMs: SCRIPT_TIMEOUT_MS })
    }
    return inUserWindow
      ? `is the user's window: closed the worker's own ${own.length} tab(s), the window stays`
      : `left open with the user's tabs; closed the worker's own ${own.length} tab(s)`
  }

  return (entry: UserBrowserWindowEntry): Promise<string> =>
    entry.family === 'firefox' ? recoverFirefox(entry) : recoverTabs(entry, entry.family)
}
