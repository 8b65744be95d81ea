import type { TabRow, WindowRow } from '../../../../shared/loop/situation.ts'
import { canonicalBrowserApp } from '../../../desktop/focus/browsers.ts'

const TITLE_MATCH_MIN = 3

interface Desktop {
  front?: { app: string; title?: string; url?: string } | null
  tabs: readonly TabRow[]
  windows: readonly WindowRow[]
}

export const isHttpUrl = (text = ''): boolean => /^https?:\/\//i.test(text)

/** The query and the fragment don't count. */
function sameHttpUrl(one = '', other = ''): boolean {
  const pageOf = (address: string) => {
    const url = isHttpUrl(address) ? URL.parse(address) : null
    return url && url.origin + url.pathname.replace(/\/+$/, '')
  }
  return pageOf(one) !== null && pageOf(one) === pageOf(other)
}

const folded = (text = '') => text.trim().toLowerCase()
const appKey = (name: string) => folded(canonicalBrowserApp(name) || name).replace(/\.(?:app|exe)$/, '')

/** Finds what an app name, a title or an address means: "front", the id of a tab or window, or nothing. */
export function resolveNonIdLookTarget(
  target: string,
  { front, tabs, windows }: Desktop,
): string | undefined {
  const what = target.trim()
  if (!what) return undefined
  const ofApp = ({ app }: { app: string }) => appKey(app) === appKey(what)
  const atAddress = ({ url }: { url?: string }) => sameHttpUrl(what, url)
  const titled = ({ title }: { title?: string }) => folded(title) === folded(what)
  const mentions = ({ title }: { title?: string }) =>
    what.length >= TITLE_MATCH_MIN && folded(title).includes(folded(what))
  if (front && (ofApp(front) || atAddress(front) || mentions(front))) return 'front'

  const exactTab = tabs.find(atAddress) ?? tabs.find(titled)
  if (exactTab) return exactTab.active && exactTab.app === front?.app ? 'front' : exactTab.id
  const tab = tabs.find((each) => ofApp(each) && each.active) ?? tabs.find(ofApp) ?? tabs.find(mentions)
  if (tab) return tab.id

  const rank = (window: WindowRow) => (window.front ? 0 : window.on_screen ? 1 : 2)
  const ranked = windows.toSorted((a, b) => rank(a) - rank(b))
  const window = windows.find(titled) ?? ranked.find(ofApp) ?? ranked.find(mentions)
  return window?.front ? 'front' : window?.id
}
