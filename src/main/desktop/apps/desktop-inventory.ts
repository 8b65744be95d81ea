import type { SystemName } from '../../../platform/operating-system.ts'
import type { BrowserStrip, DesktopInventory } from '../../../shared/ipc/desktop.ts'
import type { WindowCaps, WindowList } from '../../../shared/ipc/windows.ts'

const TTL_MS = 1000
/** How long the last good windows are used when reading fails. */
const LAST_GOOD_MS = 10_000

interface DesktopInventoryDeps {
  os: { name: SystemName }
  listWindows(): Promise<WindowList>
  browserWindows(): Promise<BrowserStrip[]>
  runningAppsDetailed(): Promise<DesktopInventory['apps']>
  now?(): number
}

/** An inventory of which nothing could be read. */
export function emptyInventory(platform: string, reason: string): DesktopInventory {
  const caps: WindowCaps = { platform, supported: false, axTrusted: false, titles: false, reason }
  return { windows: [], browsers: [], apps: [], caps, capturedAt: Date.now() }
}

/** Collects what is open on the desktop. Concurrent callers share one read. */
export function createDesktopInventory(deps: DesktopInventoryDeps) {
  const { os, listWindows, browserWindows, runningAppsDetailed, now = Date.now } = deps
  /** The newest inventory, including one still being read. */
  let latest: { inventory: Promise<DesktopInventory>; readAt?: number } | undefined
  let lastGood: DesktopInventory | undefined

  async function read(): Promise<DesktopInventory> {
    const [list, browsers, apps] = await Promise.all([
      listWindows().catch(() => null),
      browserWindows().catch(() => []),
      runningAppsDetailed().catch(() => []),
    ])
    const recent = lastGood && now() - lastGood.capturedAt < LAST_GOOD_MS ? lastGood : undefined
    const { windows, caps } = list?.ok
      ? list
      : (recent ?? list ?? emptyInventory(os.name, 'inventory-unavailable'))
    const inventory = { windows, browsers, apps, caps, capturedAt: now() }
    if (list?.ok) lastGood = inventory
    return inventory
  }

  return {
    async desktopInventory(): Promise<DesktopInventory> {
      if (latest && (latest.readAt === undefined || now() - latest.readAt < TTL_MS)) return latest.inventory
      const entry: typeof latest = { inventory: read() }
      latest = entry
      const isGood = await entry.inventory.then(
        (inventory) => inventory === lastGood,
        () => false,
      )
      if (isGood) entry.readAt = now()
      else if (latest === entry) latest = undefined
      return entry.inventory
    },

    /** Call after opening or closing something, or changing tabs. */
    invalidateInventory(): void {
      latest = undefined
    },
  }
}
