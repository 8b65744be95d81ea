import { setNewest } from '../../../shared/util/set-newest.ts'
import { browserFamily, canonicalBrowserApp } from '../../desktop/focus/browsers.ts'

const STAY_WINDOW_MS = 120_000
const MAX_KEPT = 32
const EMPTY_PAGE =
  /^(?:about:(?:blank|newtab|home)|(?:chrome|edge|brave|arc):\/\/new-?tab(?:-page)?\/?|favorites:\/\/)$/i

/** The pages that Jarn loaded, oldest first. */
export interface StayState {
  loaded: Map<string, { app: string; host: string; at: number; ask: string }>
}

const hostOf = (url: string): string => URL.parse(url)?.host ?? ''
const appKey = (app: string): string => app.trim().toLowerCase()

/** Whether an open may replace the page in the front tab. */
export function stayInTab(
  front: { app: string; url: string },
  { loaded }: StayState,
  now: number,
  { newTab, follow, askId }: { newTab?: boolean; follow?: boolean; askId?: string } = {},
): boolean {
  const url = front.url.trim()
  if (newTab || !canonicalBrowserApp(front.app) || !url) return false
  if (EMPTY_PAGE.test(url) || (follow && /^https?:\/\//i.test(url))) return true
  if (!askId) return false
  return [...loaded.values()].some(
    ({ app, host, at, ask }) =>
      app === appKey(front.app) && host === hostOf(url) && ask === askId && now - at <= STAY_WINDOW_MS,
  )
}

export function noteJarnUrl(
  { loaded }: StayState,
  browser: string,
  url: string,
  now: number,
  askId = '',
): void {
  const [app, host] = [appKey(browser), hostOf(url)]
  if (!app || !host) return
  for (const [key, { at }] of loaded) if (now - at > STAY_WINDOW_MS) loaded.delete(key)
  setNewest(loaded, `${app}\0${url}`, { app, host, at: now, ask: askId }, MAX_KEPT)
}

/** Takes the new address and the address that was last read. Answers "MOVED" when the tab shows another page by now. */
export function navigateScript(app: string): string[] | null {
  const family = browserFamily(app)
  if (!family) return null
  const tab = family === 'safari' ? 'front document' : 'active tab of front window'
  return [
    'on run argv',
    `tell application ${JSON.stringify(canonicalBrowserApp(app))}`,
    `if (URL of ${tab}) is not (item 2 of argv) then return "MOVED"`,
    `set URL of ${tab} to (item 1 of argv)`,
    'end tell',
    'return "OK"',
    'end run',
  ]
}
