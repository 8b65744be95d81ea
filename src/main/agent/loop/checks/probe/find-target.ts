import { isWebLink } from '../../../../../shared/loop/plan/ids.ts'
import type { TabHandle, WindowHandle } from '../../../situation/handles.ts'
import { tabHandleOf, tabsFrontFirst, tabUrl, windowHandleOf, windowsFrontFirst } from './inventory-order.ts'
import { sameAppName, sameHttpUrl, titleEquals, titleMatches } from './matching.ts'
import type { FrontReading, Inventory } from './target-probe.ts'

/** Whether an app name, a title or an address describes what is in front. */
export const describesFront = (target: string, front: FrontReading): boolean =>
  sameAppName(front.app, target) || sameHttpUrl(front.url, target) || titleMatches(front.title, target)

/** The tab, else the window, that an app name, a title or an address means. */
export function findTarget(target: string, inventory: Inventory): TabHandle | WindowHandle | undefined {
  const found = tabsFrontFirst(inventory).find(({ browser, tab }) =>
    isWebLink(target)
      ? sameHttpUrl(tabUrl(browser, tab), target)
      : sameAppName(browser.app, target) || titleMatches(tab.title, target),
  )
  if (found) return tabHandleOf(found.browser, found.tab)
  const windows = windowsFrontFirst(inventory)
  const window =
    windows.find(({ title }) => titleEquals(title, target)) ??
    windows.find(({ app }) => sameAppName(app, target)) ??
    windows.find(({ title }) => titleMatches(title, target))
  return window && windowHandleOf(window)
}
