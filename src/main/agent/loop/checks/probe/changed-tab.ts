import type { TabHandle } from '../../../names/handles.ts'
import { isSameTitle, tabUrl } from './inventory-order.ts'
import type { InventoryBrowser } from './target-probe.ts'

/**
 * The index of a tab that shows another page by now, such as after a pressed link. Only its place is left to know it by,
 * which holds while its window has as many tabs as before, and only the other tabs of the same title show the old page.
 */
export function changedTab(
  { pid, window, tab, tabCount, twins = 0, title, url }: Omit<TabHandle, 'kind' | 'app'>,
  browsers: readonly InventoryBrowser[],
): number | undefined {
  // The indexes of windows change when another one comes to the front.
  const windows = browsers.filter((browser) => browser.pid === pid)
  const showsOld = (browser: InventoryBrowser) =>
    browser.tabs.filter((each) => isSameTitle(each.title, title) || (!!url && tabUrl(browser, each) === url))
      .length
  const own = windows.find((browser) => browser.window === window)
  const hasChanged = windows.every((browser) => showsOld(browser) === (browser === own ? twins : 0))
  return own?.tabs.length === tabCount && hasChanged
    ? own?.tabs.find(({ index }) => index === tab)?.index
    : undefined
}
