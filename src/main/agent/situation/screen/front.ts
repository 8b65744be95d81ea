import type { SystemName } from '../../../../platform/operating-system.ts'
import type { DesktopWindow } from '../../../../shared/ipc/windows.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import type { Apps } from '../../../desktop/apps/install.ts'
import { exeBundle } from '../../../desktop/focus/windows-desktop.ts'
import { isWorkingWindow, userTopWindow } from '../../loop/checks/probe/user-top-window.ts'
import type { LoopFront } from '../readers.ts'

export interface FrontDeps
  extends Pick<
    Apps,
    | 'getFrontmostAppInfo'
    | 'isJarnApp'
    | 'resolveUserFrontmostApp'
    | 'winDesktopSnapshot'
    | 'desktopInventory'
    | 'frontmostBrowserUrl'
  > {
  os: { name: SystemName }
}

interface NamedApp {
  name: string
  bundle: string
}

const isWorkedIn = (window: DesktopWindow) => window.onScreen && !window.overlay && isWorkingWindow(window)

export function createFrontReader(deps: FrontDeps) {
  const inventoryOrNull = () => deps.desktopInventory().catch(() => null)
  const isOwn = ({ name, bundle }: NamedApp) => deps.isJarnApp(name, bundle)

  async function pastOwnWindows(front: NamedApp): Promise<NamedApp> {
    const before = isOwn(front) ? await deps.resolveUserFrontmostApp().catch(() => null) : null
    return before?.name && !isOwn(before) ? before : front
  }

  /** On Windows, an overlay such as a game bar can hold the focus while the user works in the window below. */
  async function pastOverlay(front: NamedApp): Promise<NamedApp> {
    const snapshot = deps.os.name === 'win32' ? await deps.winDesktopSnapshot().catch(() => null) : null
    if (!snapshot?.front.overlay) return front
    const working = ((await inventoryOrNull())?.windows ?? []).filter(isWorkedIn).sort((a, b) => a.z - b.z)
    const apps = working.map(({ app, bundle, exe = '' }) => ({ name: app, bundle: bundle ?? exeBundle(exe) }))
    return apps.some(({ name }) => name === front.name) ? front : (apps.find((app) => !isOwn(app)) ?? front)
  }

  /**
   * With `user`, looks past Jarn's own windows and past overlays to the app that the user works in. Reading a browser's
   * address may raise the system's question about controlling other apps, and `nameOnly` leaves it out.
   */
  return async function frontNow({ user = false, nameOnly = false } = {}): Promise<LoopFront | null> {
    const frontmost = await deps.getFrontmostAppInfo({ quiet: true }).catch(() => null)
    if (!frontmost?.name) return null
    const { name: app, bundle } = user ? await pastOverlay(await pastOwnWindows(frontmost)) : frontmost
    if (nameOnly) return { app, ...presentFields({ bundle }) }
    const [inventory, address] = await Promise.all([
      inventoryOrNull(),
      deps.frontmostBrowserUrl(app).catch(() => ''),
    ])
    const pid = inventory?.apps.find(({ name }) => name === app)?.pid
    const isOfApp = (row: { app: string; pid: number }) => (pid ? row.pid === pid : row.app === app)
    const top = userTopWindow(inventory?.windows.filter(isOfApp) ?? [])
    const url = address || inventory?.browsers.find(isOfApp)?.url
    // The list of apps can be older than the list of windows, and lack an app that has just opened.
    return {
      app,
      ...presentFields({ bundle, pid: pid ?? top?.pid, windowId: top?.id, title: top?.title, url }),
    }
  }
}
