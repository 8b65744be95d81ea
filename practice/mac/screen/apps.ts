/*
 * Gives each practice app a handle to the Mac and lets the screen open, list and quit the apps.
 * Opening goes by name or by an address's scheme; the app then uses its handle to add a window to
 * the desk, which also marks the app as running. Closing the last window leaves it running, and
 * only a finished quit ends it. State flows through the handles too: they read the shared state
 * object and pass wishes on to the deps, and apps hear of changes when stateChanged is called.
 */
import type { PermissionId, PermissionWord } from '../../../src/platform/chromium/protocol.ts'
import type { Rectangle } from '../../../src/platform/screen.ts'
import { shownNameOf } from '../apps/language.ts'
import type { MacForApps, MenuCommand, PracticeApp } from '../apps/practice-app.ts'
import { showSheet } from './alerts.ts'
import type { ShownState } from './calls.ts'
import type { Desk, DeskWindow } from './desk.ts'
import { systemApps } from './system-apps.ts'

/** The apps' process ids. No kernel assigns ids this high, so no signal can reach a real process. */
const FIRST_APP_PID = 2 ** 22 + 1
/** More than there are apps. */
const PIDS_PER_LAUNCH = 100

/** Which app opens the addresses of a scheme. */
const openers: Record<string, string> = {
  file: 'practice.files',
  http: 'practice.browser',
  https: 'practice.browser',
  /** Links to its other parts do nothing, as in many apps. */
  'practice-notes': 'practice.notes',
  'x-apple.systempreferences': 'com.apple.systempreferences',
}

/** Places for new windows, as parts of the room that they leave free to the right and below. */
const places = [
  [0.2, 0.3],
  [0.75, 0.55],
  [0.45, 0.15],
  [0.1, 0.8],
  [0.9, 0.2],
  [0.55, 0.85],
]

export interface AppsDeps {
  apps: readonly PracticeApp[]
  desk: Desk
  workArea(): Rectangle
  state: ShownState
  setPermission(permission: PermissionId, word: PermissionWord): void
  change(change: Partial<Omit<ShownState, 'permissions'>>): void
  /** Hands a link to Jarn. */
  openInJarn(address: string): void
  /** Shows that no app opens the address. */
  refuse(address: string): void
}

export interface Apps {
  /** Opens an app, or brings it forward, by its name or bundle id; false when there is none. */
  open(name: string): boolean
  openAddress(address: string): boolean
  /** The menus of an app, its own first. */
  menus(name: string): Record<string, MenuCommand[]>
  isRunning(app: PracticeApp): boolean
  /** The apps and the parts of the system that may have windows. */
  list(): AppFacts[]
  /** Called when an app started or ended. */
  onRunningChange(listener: () => void): void
  stateChanged(): void
}

export interface AppFacts {
  name: string
  shownName: string
  bundleId: string
  pid: number
  running: boolean
}

export function createApps(deps: AppsDeps): Apps {
  const { apps, desk, state } = deps
  const stateListeners = new Set<() => void>()
  const runningListeners = new Set<() => void>()
  const running = new Set<PracticeApp>()
  // How often each app has ended, by name. It rises at the end, so an app that isn't running
  // already has the id of its next launch: the third app starts with 4194305 + 2 = 4194307 and
  // after one quit gets 4194407.
  const launches = new Map<string, number>()
  const macs = new Map<PracticeApp, MacForApps>()
  const asks = new WeakMap<DeskWindow, () => boolean | Promise<boolean>>()
  let opened = 0

  const find = (name: string) => apps.find((app) => app.name === name || app.bundleId === name)
  /** An app has another id after each launch. */
  const pidOf = (name: string) =>
    FIRST_APP_PID +
    [...apps, ...systemApps].findIndex((each) => each.name === name) +
    (launches.get(name) ?? 0) * PIDS_PER_LAUNCH
  // From back to front, as the desk has them and with the minimized ones, so at(-1) is the app's
  // front window. The filter makes a copy, which stays intact while windows are removed.
  const windowsOf = (app: PracticeApp) => desk.windows().filter((window) => window.owner === app.name)

  function setRunning(app: PracticeApp, runs: boolean) {
    if (running.has(app) === runs) return
    if (runs) running.add(app)
    else {
      running.delete(app)
      launches.set(app.name, (launches.get(app.name) ?? 0) + 1)
    }
    for (const listener of runningListeners) listener()
  }

  async function closeWindow(window: DeskWindow) {
    const ask = asks.get(window)
    if (ask && !(await ask())) return false
    window.remove()
    return true
  }

  // Asks from front to back, one window at a time. The first refusal stops it: windows closed
  // before that stay closed, and the app keeps running with the same id.
  async function quit(app: PracticeApp) {
    for (const window of windowsOf(app).toReversed()) if (!(await closeWindow(window))) return
    setRunning(app, false)
  }

  /** Places each window so that it covers little of the earlier ones. */
  function placeFor(width: number, height: number): Rectangle {
    const area = deps.workArea()
    // The count goes on across all apps and starts over after the six places. With 1000 pixels of
    // room and a window 600 wide, the first place leaves 400 × 0.2 = 80 to its left; a window too
    // wide or too high starts at the area's edge.
    const [right = 0, down = 0] = places[opened++ % places.length] ?? []
    return {
      x: Math.round(area.x + Math.max(0, area.width - width) * right),
      y: Math.round(area.y + Math.max(0, area.height - height) * down),
      width,
      height,
    }
  }

  function macFor(app: PracticeApp): MacForApps {
    return {
      openWindow({ title, width, height, content, mayClose, behind }) {
        const window = desk.add({
          owner: app.name,
          title: title === app.name ? shownNameOf(app) : title,
          bounds: placeFor(width, height),
          content,
          close: () => void closeWindow(window),
        })
        window.element.dataset.pid = String(pidOf(app.name))
        // Only closeWindow asks this; the handle's own close removes the window at once.
        if (mayClose) asks.set(window, mayClose)
        setRunning(app, true)
        if (behind) window.putBehind()
        else window.focus()
        return {
          element: window.element,
          setTitle: window.setTitle,
          show: window.focus,
          close: window.remove,
        }
      },
      async alert(text) {
        const window = windowsOf(app).at(-1)
        if (!window) throw new Error(`${app.name} has no window for its alert`)
        // Comes before the sheet, because showAlert remembers the focused element and gives the
        // focus back to it after the answer.
        window.focus()
        return showSheet(window, { ...text, icon: app.icon })
      },
      openAddress: (address) => {
        if (!openAddress(address)) deps.refuse(address)
      },
      permissions: () => state.permissions,
      setPermission: deps.setPermission,
      openAtLogin: () => state.openAtLogin,
      setOpenAtLogin: (openAtLogin) => deps.change({ openAtLogin }),
      appearance: () => state.appearance,
      setAppearance: (appearance) => deps.change({ appearance }),
      onStateChange(listener) {
        stateListeners.add(listener)
        return () => stateListeners.delete(listener)
      },
    }
  }
  for (const app of apps) macs.set(app, macFor(app))

  function openAddress(address: string): boolean {
    // Schemes are compared in lower case, so HTTPS: finds the browser too. An address without a
    // scheme finds no app.
    const scheme = /^([a-z][a-z\d+.-]*):/i.exec(address)?.[1]?.toLowerCase() ?? ''
    if (scheme === 'jarn') {
      deps.openInJarn(address)
      return true
    }
    const app = find(openers[scheme] ?? '')
    app?.open(macs.get(app)!, address)
    return app !== undefined
  }

  return {
    open(name) {
      const app = find(name)
      if (!app) return false
      // A minimized window counts too and comes back with the focus. Only an app without windows
      // is asked to open, whether it runs or not.
      const front = windowsOf(app).at(-1)
      if (front) front.focus()
      else app.open(macs.get(app)!)
      return true
    },
    openAddress,
    // The order of the keys is the order of the menus. An app's own menu called Window gives way
    // to the one here, since later keys win.
    menus(name) {
      const app = find(name)
      if (!app) return {}
      const own = app.menus?.(macs.get(app)!) ?? {}
      // An own command with cmd+w keeps it, and Close Window moves to cmd+shift+w.
      const taken = Object.values(own)
        .flat()
        .some((command) => command.keys === 'cmd+w')
      // Looked up when a command runs, because the front window may have changed since the menus
      // were made.
      const front = () => windowsOf(app).at(-1)
      return {
        [shownNameOf(app)]: [
          {
            label: 'Close Window',
            keys: taken ? 'cmd+shift+w' : 'cmd+w',
            run: () => {
              const window = front()
              if (window) void closeWindow(window)
            },
          },
          { label: `Quit ${shownNameOf(app)}`, keys: 'cmd+q', run: () => void quit(app) },
        ],
        ...own,
        Window: [
          { label: 'Minimize', keys: 'cmd+m', run: () => front()?.minimize() },
          {
            label: 'Full Screen',
            keys: 'ctrl+cmd+f',
            run: () => front()?.setFullScreen(!front()?.fullScreen),
          },
        ],
      }
    },
    isRunning: (app) => running.has(app),
    list: () => [
      ...apps.map((app) => {
        const { name, bundleId } = app
        return { name, shownName: shownNameOf(app), bundleId, pid: pidOf(name), running: running.has(app) }
      }),
      ...systemApps.map((app) => ({ ...app, shownName: app.name, pid: pidOf(app.name), running: false })),
    ],
    onRunningChange: (listener) => void runningListeners.add(listener),
    stateChanged() {
      for (const listener of stateListeners) listener()
    },
  }
}
