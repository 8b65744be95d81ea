/*
 * Puts the windows and tabs of an inventory in the order in which a user would look for them, and
 * turns the chosen one into a handle that can be recognised later. The sorting works on copies, so
 * the inventory that callers share keeps its order. A tab handle carries place, title and address
 * together because any of them may change.
 */
import { withoutCounters } from '../../../../desktop/apps/browser-tabs.ts'
import type { TabHandle, WindowHandle } from '../../../names/handles.ts'
import type { Inventory, InventoryBrowser, InventoryTab, InventoryWindow } from './target-probe.ts'

/**
 * Windows without a z sort behind those that have one, and keep their order among themselves.
 */
const LAST = Number.MAX_SAFE_INTEGER

/**
 * An unknown state counts as on screen; an explicit false is needed to move a window back.
 */
export const isOnScreen = (window: InventoryWindow): boolean => window.onScreen !== false

/** Windows on screen come first, front to back; the others keep the inventory's order. */
export function windowsFrontFirst({ windows }: Inventory): InventoryWindow[] {
  return [
    ...windows.filter(isOnScreen).sort((a, b) => (a.z ?? LAST) - (b.z ?? LAST)),
    ...windows.filter((window) => !isOnScreen(window)),
  ]
}

/** The frontmost browser window comes first, and within each window the selected tab. */
export function tabsFrontFirst({ browsers }: Inventory): { browser: InventoryBrowser; tab: InventoryTab }[] {
  return browsers
    .toSorted((a, b) => Number(!!b.frontmost) - Number(!!a.frontmost))
    .flatMap((browser) =>
      browser.tabs
        .toSorted((a, b) => Number(!!b.selected) - Number(!!a.selected) || a.index - b.index)
        .map((tab) => ({ browser, tab })),
    )
}

/**
 * The browser's address belongs to its selected tab, so a background tab without its own address
 * stays without one.
 */
export const tabUrl = (browser: InventoryBrowser, tab: InventoryTab): string | undefined =>
  tab.url || (tab.selected ? browser.url : undefined)

export const isSameTitle = (one = '', other = ''): boolean => withoutCounters(one) === withoutCounters(other)

export const windowHandleOf = ({ app, pid, id }: InventoryWindow): WindowHandle => ({
  kind: 'window',
  app,
  pid,
  windowId: id,
})

/**
 * Twins counts the other tabs of the window with the same title: three tabs named "Inbox" give 2.
 * The member is left out when the title is unique.
 */
export function tabHandleOf(browser: InventoryBrowser, tab: InventoryTab): TabHandle {
  const { app, pid, window } = browser
  const url = tabUrl(browser, tab)
  const twins = browser.tabs.filter((each) => each !== tab && isSameTitle(each.title, tab.title)).length
  const place = { window, tab: tab.index, tabCount: browser.tabs.length, ...(twins > 0 && { twins }) }
  return { kind: 'tab', app, pid, ...place, title: tab.title ?? '', ...(url && { url }) }
}
