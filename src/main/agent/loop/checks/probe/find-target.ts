import { isWebLink } from '../../../../../shared/loop/plan/ids.ts'
import type { TabHandle, WindowHandle } from '../../../names/handles.ts'
import { tabHandleOf, tabsFrontFirst, tabUrl, windowHandleOf, windowsFrontFirst } from './inventory-order.ts'
import { sameAppName, sameHttpUrl, titleEquals, titleMatches } from './matching.ts'
import type { FrontReading, Inventory } from './target-probe.ts'

/** Whether an app of that name is open. A page titled "Release notes" does not stand for the app Notes then. */
const isOpenApp = (target: string, inventory: Inventory | null): boolean =>
  !!inventory && [...inventory.windows, ...inventory.browsers].some(({ app }) => sameAppName(app, target))

/** Whether an app name or an address means what is in front. */
export const namesFront = (target: string, front: FrontReading): boolean =>
  sameAppName(front.app, target) || sameHttpUrl(front.url, target)

export const titlesFront = (target: string, front: FrontReading, inventory: Inventory | null): boolean =>
  titleMatches(front.title, target) && !isOpenApp(target, inventory)

/** The tab, else the window, that an app name, a title or an address means. */
export function findTarget(target: string, inventory: Inventory): TabHandle | WindowHandle | undefined {
  const isApp = isOpenApp(target, inventory)
  const found = tabsFrontFirst(inventory).find(({ browser, tab }) => {
    if (isWebLink(target)) return sameHttpUrl(tabUrl(browser, tab), target)
    return isApp ? sameAppName(browser.app, target) : titleMatches(tab.title, target)
  })
  if (found) return tabHandleOf(found.browser, found.tab)
  const windows = windowsFrontFirst(inventory)
  const window = isApp
    ? windows.find(({ app }) => sameAppName(app, target))
    : (windows.find(({ title }) => titleEquals(title, target)) ??
      windows.find(({ title }) => titleMatches(title, target)))
  return window && windowHandleOf(window)
}
