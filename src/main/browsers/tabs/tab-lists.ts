import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { parseJson } from '../../../shared/util/json.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import type { RunBrowserScript } from '../apple-events/osascript.ts'
import { type BrowserJsTarget, browserJsTarget } from '../apple-events/targets.ts'
import { createFirefoxTabs } from './firefox-tabs.ts'
import { type BrowserTabRow, urlsByTitle, webTabRows } from './tab-rows.ts'

const LIST_TIMEOUT_MS = 1500
const WAIT_MS = 250
const FRESH_MS = 3000
const STALE_MS = 60_000

type TitleMap = ReadonlyMap<string, string>

/** Reads a property of all tabs of a window at once: one Apple Event for each tab would take seconds. */
export const jxaTabsScript = ({ app, family }: BrowserJsTarget): string => `(() => {
  const browser = Application(${JSON.stringify(app)})
  const rows = []
  for (const window of browser.running() ? browser.windows() : []) {
    try {
      const titles = window.tabs.${family === 'safari' ? 'name' : 'title'}()
      window.tabs.url().forEach((url, at) => rows.push({ title: String(titles[at] || ''), url: String(url || '') }))
    } catch (error) {}
  }
  return JSON.stringify(rows)
})()`

/** The tabs of the windows that are known not to be private. */
export const jxaPublicTabsScript = ({ app }: BrowserJsTarget): string => `(() => {
  const browser = Application(${JSON.stringify(app)})
  const rows = []
  for (const window of browser.running() ? browser.windows() : []) {
    try {
      if (window.mode() !== 'normal') continue
      const [windowId, titles, urls] = [Number(window.id()), window.tabs.title(), window.tabs.url()]
      window.tabs.id().forEach((id, at) => rows.push({ windowId, tabId: Number(id), title: titles[at], url: urls[at] }))
    } catch (error) {}
  }
  return JSON.stringify(rows)
})()`

interface TabListsDeps {
  os: Pick<OperatingSystem, 'name' | 'homeFolder'>
  runBrowserScript: RunBrowserScript
  isAllowed(): boolean
  /** False while a script for the app would make the system ask the user. */
  isAutomationDecided(app: string): Promise<boolean>
}

/** Lists the addresses of a browser's tabs. Accessibility gives only the address of the selected one. */
export function createTabLists({ os, runBrowserScript, isAllowed, isAutomationDecided }: TabListsDeps) {
  const firefoxTabs = createFirefoxTabs(os.homeFolder)
  const maps = new Map<string, { at: number; urls: TitleMap }>()
  const refreshes = new Map<string, Promise<TitleMap>>()

  /** Empty on any failure. */
  async function browserTabUrls(app: string): Promise<BrowserTabRow[]> {
    if (os.name !== 'darwin' || !isAllowed()) return []
    if (/firefox/i.test(app)) return firefoxTabs()
    const target = browserJsTarget(app)
    if (!target || !(await isAutomationDecided(target.app))) return []
    const options = { language: 'JavaScript', timeoutMs: LIST_TIMEOUT_MS } as const
    const result = await runBrowserScript(jxaTabsScript(target), options)
    return result.ok ? webTabRows(parseJson(result.out)) : []
  }

  function refresh(app: string): Promise<TitleMap> {
    const running =
      refreshes.get(app) ??
      browserTabUrls(app)
        .then((rows) => {
          const urls = urlsByTitle(rows)
          maps.set(app, { at: Date.now(), urls })
          return urls
        })
        .finally(() => refreshes.delete(app))
    refreshes.set(app, running)
    return running
  }

  function cached(app: string, maxAgeMs: number): TitleMap | undefined {
    const map = maps.get(app)
    return map && isAllowed() && Date.now() - map.at < maxAgeMs ? map.urls : undefined
  }

  return {
    browserTabUrls,
    refresh,
    /** Waits briefly for a fresh map, and otherwise takes a recent one. A late refresh serves the next call. */
    tabUrlsByTitle: async (app: string): Promise<TitleMap> =>
      cached(app, FRESH_MS) ??
      (await settledWithin(refresh(app), WAIT_MS, null)) ??
      cached(app, STALE_MS) ??
      new Map(),
  }
}
