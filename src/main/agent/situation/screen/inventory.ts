/*
 * Turns the raw desktop inventory into the list of windows, browsers and apps that the loop works
 * with. One inventory read feeds two lookups that run side by side: names of apps that have no
 * window, and addresses of background tabs. Without the inventory the result is null, whereas a
 * failed lookup of installed apps or tab addresses only makes the result poorer.
 */
import type { SystemName } from '../../../../platform/operating-system.ts'
import type { BrowserStrip } from '../../../../shared/ipc/desktop.ts'
import type { DesktopWindow } from '../../../../shared/ipc/windows.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { tabTitleKey } from '../../../browsers/tabs/tab-rows.ts'
import type { Apps } from '../../../desktop/apps/install.ts'
import { trayApps } from '../../../desktop/apps/windows-app-lists.ts'
import type { InventoryBrowser } from '../../loop/checks/probe/target-probe.ts'
import type { LoopInventory, LoopWindow } from '../readers.ts'

export interface InventoryDeps
  extends Pick<Apps, 'desktopInventory' | 'installedAppsCached' | 'startAppNames' | 'processNames'> {
  os: { name: SystemName }
  /** The addresses of a browser's tabs, by `tabTitleKey`. */
  tabUrlsByTitle(app: string): Promise<ReadonlyMap<string, string>>
}

function loopWindow(window: DesktopWindow): LoopWindow {
  const { id, pid, app, title, onScreen, z, x, y, w, h, display, bundle, overlay, minimized } = window
  return {
    id,
    pid,
    app,
    title,
    onScreen,
    z,
    x,
    y,
    w,
    h,
    display,
    ...presentFields({ bundle, overlay, minimized }),
  }
}

export function createInventoryReader(deps: InventoryDeps) {
  async function withoutWindows(running: readonly string[]): Promise<string[]> {
    // Off Windows the list is empty and none of the app or process lists is read.
    if (deps.os.name !== 'win32') return []
    // When this read fails, the start app names alone are left to match against.
    const installed = await deps.installedAppsCached().catch(() => [])
    return trayApps(running, [...installed, ...deps.startAppNames()], deps.processNames())
  }

  /** Background tabs get their addresses, so that opening a page finds the tab that already shows it. */
  async function withTabUrls(strips: readonly BrowserStrip[]): Promise<InventoryBrowser[]> {
    // A strip is worth a read only if it has a background tab with a title: the title is the
    // lookup key, and selected tabs get no address here.
    const withBackgroundTabs = strips.filter(({ tabs }) =>
      tabs.some(({ selected, title }) => !selected && title),
    )
    // The set gives one read per app, so two windows of the same browser share a single call.
    const reads = [...new Set(withBackgroundTabs.map(({ app }) => app))].map(
      async (app) => [app, await deps.tabUrlsByTitle(app)] as const,
    )
    // One rejected read empties the whole map. The tabs of every browser then lack addresses, but
    // the strips themselves are still returned.
    const urls = new Map(await Promise.all(reads).catch(() => []))
    return strips.map(({ app, pid, window, url, frontmost, tabs }) => ({
      app,
      pid,
      window,
      url,
      frontmost,
      tabs: tabs.map(({ index, title, selected }) => ({
        index,
        title,
        selected,
        ...presentFields({ url: !selected && urls.get(app)?.get(tabTitleKey(title)) }),
      })),
    }))
  }

  return async function inventoryNow(): Promise<LoopInventory | null> {
    const inventory = await deps.desktopInventory().catch(() => null)
    if (!inventory) return null
    const running = inventory.apps.map(({ name }) => name)
    const [tray, browsers] = await Promise.all([withoutWindows(running), withTabUrls(inventory.browsers)])
    return {
      windows: inventory.windows.map(loopWindow),
      browsers,
      apps: [...running, ...tray].map((name) => ({ name })),
    }
  }
}
