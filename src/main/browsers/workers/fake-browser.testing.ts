/*
 * Simulates a browser in memory by comparing each script it is given with the text that the real
 * script builders produce for the same target. A match reads or changes one map of windows and
 * their tabs, and answers in the format that the real script would print. Tests set up windows
 * with `addWindow` and `addTab`, provoke failures by changing `state`, and afterwards look at
 * `ran`, `pages` or `tabsOf`. Because whole texts are compared, a script built for another target,
 * window or tab falls through to a `no-tab` error.
 */
import type { OsaRunResult, RunBrowserScript } from '../apple-events/osascript.ts'
import { pinnedTabScript } from '../apple-events/scripts/page.ts'
import * as scripts from '../apple-events/scripts/windows.ts'
import type { BrowserJsTarget } from '../apple-events/targets.ts'

/** Its page, or "" for an empty one. */
export interface FakeTab {
  /**
   * In Safari mode the scripts' answers give the tab's position instead of this id.
   */
  id: number
  page: string
}

/** A Safari or Chromium browser that understands the scripts for windows and tabs, but runs no page. */
export function createFakeBrowser(target: BrowserJsTarget) {
  // Decides how scripts address a tab: Safari by its position from 1, Chromium by its id. Once the
  // first of three Safari tabs closes, the former tab 2 answers to 1.
  const isSafari = target.family === 'safari'
  // Keeps the order in which windows were added, which is also the order in which they are listed
  // and searched for a usable one.
  const windows = new Map<number, FakeTab[]>()
  const ran: string[] = []
  // Windows and tabs share this counter, so no window has the id of a tab. In a new browser,
  // `addWindow('a', 'b')` makes window 1 with tabs 2 and 3.
  let lastId = 0
  // Tests change this object in place. A `pid` of 0 means that the app isn't running, and `closes:
  // false` makes closing time out with the window still there.
  const state = { pid: 70, scripts: 'on' as 'on' | 'js-off', closes: true, answersInTime: true }

  // Returns the number by which scripts address the new tab. The window must exist, or this
  // throws.
  function addTab(windowId: number, page = ''): number {
    const tabs = windows.get(windowId)!
    const tab = { id: ++lastId, page }
    tabs.push(tab)
    return isSafari ? tabs.length : tab.id
  }
  // Without arguments the window has no tab at all; an empty string gives it one empty tab.
  function addWindow(...pages: string[]): number {
    const id = ++lastId
    windows.set(id, [])
    for (const page of pages) addTab(id, page)
    return id
  }

  const out = (text: unknown): OsaRunResult => ({ ok: true, out: `${text}\n` })

  /** An identity guard holds the page's nonce, for which a fake page has its name. */
  function runPage({ page }: FakeTab, js = ''): OsaRunResult {
    if (state.scripts !== 'on') return { ok: false, error: state.scripts, detail: '' }
    // A script without a nonce expects the tab's own page, so its guard passes.
    const [, expected = page] = /"nonce":"([^"]*)"/.exec(js) ?? []
    return out(`1\t1\t${expected === page ? '1' : 'tab-changed'}`)
  }

  // Returns undefined when the script concerns neither this window nor one of its tabs, so that
  // the caller goes on to the next window.
  function inWindow(script: string, windowId: number, tabs: FakeTab[], argv: readonly string[]) {
    if (script === scripts.listTabsScript(target, windowId)) {
      return out(
        tabs.map(({ id, page }, at) => [isSafari ? at + 1 : id, page, page].join('\x1f')).join('\x1e'),
      )
    }
    if (script === scripts.closeWindowScript(target, windowId)) {
      if (!state.closes) return { ok: false, error: 'timeout', detail: '' } as const
      windows.delete(windowId)
      return out('closed')
    }
    if (script === scripts.newTabScript(target, windowId)) return out(addTab(windowId, argv[0]))
    for (const [at, tab] of tabs.entries()) {
      // Built anew for each call from the tab's present position, so a Safari reference kept from
      // before a closing can now mean its neighbour.
      const ref = { ...target, windowId, tabId: isSafari ? at + 1 : tab.id }
      if (script === pinnedTabScript(ref)) return runPage(tab, argv[0])
      if (script === scripts.navigateTabScript(ref)) {
        tab.page = argv[0]!
        return out('ok')
      }
      if (script === scripts.closeTabScript(ref)) {
        // Changing the array inside its own loop does no harm here, since the function returns at
        // once.
        tabs.splice(at, 1)
        return out('ok')
      }
    }
    return undefined
  }

  const runBrowserScript: RunBrowserScript = async (script, { argv = [] } = {}) => {
    ran.push(script)
    if (script === scripts.windowIdsScript(target)) return out([...windows.keys()].join('\t'))
    if (script === scripts.newWindowScript(target, { behind: true })) {
      // The window appears although the caller hears of a timeout, as when a browser acts too late
      // to answer.
      if (!state.answersInTime) {
        addWindow(argv[0]!)
        return { ok: false, error: 'timeout', detail: '' }
      }
      const windowId = addWindow('')
      return out(`${windowId}\t${isSafari ? 1 : windows.get(windowId)![0]!.id}`)
    }
    // Recognizes the script that adds a tab to some window by its list of windows to skip. An
    // empty list still counts as a match.
    const [, skipped] = /set usable to \{(.*?)\}/.exec(script) ?? []
    if (skipped !== undefined) {
      // The quotes are part of the search, so window 4 isn't skipped because of "40".
      const windowId = [...windows.keys()].find((id) => !skipped.includes(`"${id}"`))
      return out(windowId ? `${windowId}\t${addTab(windowId, argv[0])}` : 'none')
    }
    for (const [windowId, tabs] of windows) {
      const result = inWindow(script, windowId, tabs, argv)
      if (result) return result
    }
    return { ok: false, error: 'no-tab', detail: '' }
  }

  return {
    state,
    ran,
    runBrowserScript,
    addWindow,
    addTab,
    runningApps: async () => (state.pid ? [{ name: target.app, pid: state.pid }] : []),
    /** The pages of each window that is open. */
    pages: () => [...windows.values()].map((tabs) => tabs.map(({ page }) => page)),
    // Returns the live array, so a test that changes it changes the browser.
    tabsOf: (windowId: number) => windows.get(windowId)!,
  }
}
