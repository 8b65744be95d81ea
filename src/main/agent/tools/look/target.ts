import type { TabRow, WindowRow } from '../../../../shared/loop/situation.ts'
import { canonicalBrowserApp } from '../../../desktop/focus/browsers.ts'
import { looksLikeUrl, pageKey, placeKey } from '../../names/url-key.ts'

const TITLE_MATCH_MIN = 3

interface Desktop {
  front?: { app: string; title?: string } | null
  tabs: readonly TabRow[]
  windows: readonly WindowRow[]
}

const folded = (text = '') => text.trim().toLowerCase()
const appKey = (name: string) => folded(canonicalBrowserApp(name) || name).replace(/\.(?:app|exe)$/, '')

/** Addresses are listed without what may be private in them, so two tabs can have the same. */
function tabAt(what: string, tabs: readonly TabRow[]): TabRow | undefined {
  if (!looksLikeUrl(what)) return undefined
  const exact = tabs.filter(({ url = '' }) => url && pageKey(url) === pageKey(what))
  const near = tabs.filter(({ url = '' }) => url && placeKey(url) === placeKey(what))
  return exact[0] ?? (near.length === 1 ? near[0] : undefined)
}

/** Finds what an app name, a title or an address means: "front", the id of a tab or window, or nothing. */
export function resolveNonIdLookTarget(
  target: string,
  { front, tabs, windows }: Desktop,
): string | undefined {
  const what = target.trim()
  if (!what) return undefined
  const ofApp = ({ app }: { app: string }) => appKey(app) === appKey(what)
  // A page titled "Release notes" does not stand for the app Notes when that is open.
  const isOpenApp = [...tabs, ...windows].some(ofApp)
  const titled = ({ title }: { title?: string }) => !isOpenApp && folded(title) === folded(what)
  const mentions = ({ title }: { title?: string }) =>
    !isOpenApp && what.length >= TITLE_MATCH_MIN && folded(title).includes(folded(what))
  if (front && (ofApp(front) || mentions(front))) return 'front'

  const tab =
    tabAt(what, tabs) ??
    tabs.find(titled) ??
    tabs.find((each) => ofApp(each) && each.active) ??
    tabs.find(ofApp) ??
    tabs.find(mentions)
  // An active tab may be that of a window behind, so the caller finds out whether it is in front.
  if (tab) return tab.id

  const rank = (window: WindowRow) => (window.front ? 0 : window.on_screen ? 1 : 2)
  const ranked = windows.toSorted((a, b) => rank(a) - rank(b))
  const window = windows.find(titled) ?? ranked.find(ofApp) ?? ranked.find(mentions)
  return window?.front ? 'front' : window?.id
}
