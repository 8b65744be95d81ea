import { setNewest } from '../../../shared/util/set-newest.ts'
import { browserFamily, canonicalBrowserApp } from '../../desktop/focus/browsers.ts'

const STAY_WINDOW_MS = 120_000
const MAX_KEPT = 32
const EMPTY_PAGE =
  /^(?:about:(?:blank|newtab|home)|(?:chrome|edge|brave|arc):\/\/new-?tab(?:-page)?\/?|favorites:\/\/)$/i

/** The pages that Jarn loaded by their browser and whole address, oldest first. */
export interface StayState {
  loaded: Map<string, { at: number; ask: string }>
}

/** Empty when there is no browser or no web address. */
function keyOf(app: string, url: string): string {
  const [name, page] = [app.trim().toLowerCase(), URL.parse(url)]
  return name && page?.host ? `${name}\0${page.href}` : ''
}

/**
 * Whether an open may replace the page in the front tab. `writtenAt` is when the ask may last have written in a page, and
 * `pressedAt` when the user or Jarn last pressed a key or a button.
 */
export function stayInTab(
  front: { app: string; url: string },
  { loaded }: StayState,
  now: number,
  { follow, ask }: { follow?: boolean; ask: { id: string; writtenAt: number; pressedAt: number } },
): boolean {
  const url = front.url.trim()
  if (!canonicalBrowserApp(front.app) || !url) return false
  if (EMPTY_PAGE.test(url)) return true
  const isFromAsk = (page: { ask: string } | undefined) => page?.ask === ask.id
  const page = loaded.get(keyOf(front.app, url))
  // A page can change its own address, as a form does with each step, so any other counts from the ask's first load.
  const load = isFromAsk(page) ? page : [...loaded.values()].find(isFromAsk)
  if (load && load.at <= ask.pressedAt) return false
  if (follow && /^https?:\/\//i.test(url)) return true
  return !!load && load === page && load.at > ask.writtenAt && now - load.at <= STAY_WINDOW_MS
}

export function noteJarnUrl(
  { loaded }: StayState,
  browser: string,
  url: string,
  now: number,
  askId = '',
): void {
  const page = keyOf(browser, url)
  if (page) setNewest(loaded, page, { at: now, ask: askId }, MAX_KEPT)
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
