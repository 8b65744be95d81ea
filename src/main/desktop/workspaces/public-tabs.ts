import { sameFrame } from '../../../shared/desktop/frame.ts'
import type { BrowserStrip, DesktopInventory, OpenBrowserTab } from '../../../shared/ipc/desktop.ts'
import { isPrivateWindow } from '../perception/privacy/sensitive-screen.ts'

/** The tab strip has no window id. Of several windows at the same place, the selected tab's title tells which it is. */
function isPrivate(strip: BrowserStrip, windows: DesktopInventory['windows']): boolean {
  const placed = windows.filter((window) => window.pid === strip.pid && sameFrame(window, strip))
  const page = strip.tabs.find(({ selected }) => selected)?.title
  const titled = placed.filter(({ title }) => page && title.includes(page))
  return (titled.length > 0 ? titled : placed).some(({ title }) => isPrivateWindow(title, [], strip.app))
}

/** Removes the pages that only private windows show: they must not be stored, or reopened in an ordinary window. */
export function publicTabs(
  open: readonly OpenBrowserTab[],
  { browsers, windows }: Pick<DesktopInventory, 'browsers' | 'windows'>,
): OpenBrowserTab[] {
  const { hidden = [], shown = [] } = Object.groupBy(browsers, (strip) =>
    isPrivate(strip, windows) ? 'hidden' : 'shown',
  )
  const isIn = (strips: readonly BrowserStrip[], { url }: OpenBrowserTab) =>
    strips.some((strip) => strip.url === url)
  return open.filter((tab) => !isIn(hidden, tab) || isIn(shown, tab))
}
