import { withoutCounters } from '../../../../desktop/apps/browser-tabs.ts'
import type { TabHandle } from '../../../names/handles.ts'
import { tabUrl } from './inventory-order.ts'
import type { InventoryBrowser } from './target-probe.ts'

/**
 * The index of a tab that shows another page by now, such as after a pressed link. Only its place is left to know it by,
 * which holds while its window has as many tabs as before, and no tab shows the old page.
 */
export function changedTab(
  { pid, window, tab, tabCount, title, url }: Omit<TabHandle, 'kind' | 'app'>,
  browsers: readonly InventoryBrowser[],
): number | undefined {
  // The indexes of windows change when another one comes to the front.
  const windows = browsers.filter((browser) => browser.pid === pid)
  const isOpen = windows.some((browser) =>
    browser.tabs.some(
      (each) =>
        withoutCounters(each.title ?? '') === withoutCounters(title) ||
        (!!url && tabUrl(browser, each) === url),
    ),
  )
  const tabs = windows.find((browser) => browser.window === window)?.tabs ?? []
  return isOpen || tabs.length !== tabCount ? undefined : tabs.find(({ index }) => index === tab)?.index
}
