import type { RunBrowserScript } from '../../browsers/apple-events/osascript.ts'
import { parseTabList } from '../../browsers/apple-events/replies.ts'
import {
  closeTabScript,
  listTabsScript,
  windowIdsScript,
} from '../../browsers/apple-events/scripts/windows.ts'
import { type BrowserTabRef, browserJsTarget } from '../../browsers/apple-events/targets.ts'

interface SiteTab extends BrowserTabRef {
  url: string
}

export type SiteTabs = ReturnType<typeof createSiteTabs>

/** The browser's tabs that show a page of the site, in all its windows. */
export function createSiteTabs(runBrowserScript: RunBrowserScript, site: string) {
  const host = URL.parse(site)?.host

  /** Returns null when the browser doesn't tell. */
  async function list(browser: string): Promise<SiteTab[] | null> {
    const target = browserJsTarget(browser)
    if (!target) return null
    const windows = await runBrowserScript(windowIdsScript(target))
    // A closed browser has no windows.
    if (!windows.ok) return windows.error === 'no-tab' ? [] : null
    const tabs: SiteTab[] = []
    for (const windowId of windows.out.split('\t').map(Number).filter(Boolean)) {
      const listing = await runBrowserScript(listTabsScript(target, windowId))
      if (!listing.ok) return null
      for (const { tabId, url } of parseTabList(listing.out))
        if (URL.parse(url)?.host === host) tabs.push({ ...target, windowId, tabId, url })
    }
    return tabs
  }

  return {
    list,
    /** Leaves a tab open that has moved to another page since it was listed. */
    async close(browser: string, listed: readonly SiteTab[]): Promise<void> {
      const tabs = (await list(browser)) ?? []
      // From the last one on: in Safari, closing a tab changes the ids of those after it.
      for (const tab of tabs.toReversed())
        if (listed.some(({ windowId, url }) => windowId === tab.windowId && url === tab.url))
          await runBrowserScript(closeTabScript(tab))
    },
  }
}
