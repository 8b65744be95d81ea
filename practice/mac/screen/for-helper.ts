/*
 * Turns calls that name a window id, an app or a menu path into operations on the desk, the apps
 * and the alerts, and reports their state as plain data. It keeps no state of its own: windows and
 * menus are looked up at each call, so an id or path that matches nothing gives false. Calls with
 * `behind` note the active window first and focus it again afterwards.
 */
import type { Answers } from '../../../src/platform/chromium/peer.ts'
import { notesShown, writeNote } from '../apps/notes.ts'
import type { MenuCommand } from '../apps/practice-app.ts'
import { alertWindows, showAlert } from './alerts.ts'
import type { Apps } from './apps.ts'
import type { ScreenCalls, ShownWindow } from './calls.ts'
import { type Desk, levels } from './desk.ts'
import type { Frames } from './frames.ts'

export interface HelperSideDeps {
  screen: HTMLElement
  desk: Desk
  frames: Frames
  apps: Apps
  /** The menus that the menu bar has while the app is in front. */
  menusOf(app: string): Record<string, MenuCommand[]>
}

type HelperSide = Pick<
  ScreenCalls,
  | 'listWindows'
  | 'listApps'
  | 'changeWindow'
  | 'listMenus'
  | 'listNotes'
  | 'writeNote'
  | 'runCommand'
  | 'showAlert'
  | 'openApp'
>

/** The native helper's view of windows, apps and menus, and its operations on them. */
export function createHelperSide(deps: HelperSideDeps): Answers<HelperSide> {
  const { screen, desk, frames, apps, menusOf } = deps

  function listWindows(): ShownWindow[] {
    const alerts = alertWindows().map(({ id, owner, title, level, element }) => {
      const { x, y, width, height } = element.getBoundingClientRect()
      const bounds = { x, y, width, height }
      const state = { frame: null, minimized: false, fullScreen: false, zoomed: false }
      return { id, app: owner, title, listedTitle: title, bounds, level, ...state, shown: true, alert: true }
    })
    const windows = desk.windows().map((window) => {
      const { id, owner, level, minimized, fullScreen, zoomed, element } = window
      return {
        id,
        app: owner,
        frame: frames.of(window.content),
        title: element.ariaLabel ?? '',
        listedTitle: window.title,
        bounds: window.bounds(),
        level,
        minimized,
        fullScreen,
        zoomed,
        shown: element.style.pointerEvents !== 'none',
        alert: false,
      }
    })
    // Higher levels come first. The sort is stable, so within a level alerts precede windows, and
    // windows stay in the reverse of the desk's order. The reversal touches only the new array
    // from `map`.
    return [...alerts, ...windows.reverse()].sort((a, b) => b.level - a.level)
  }

  const commandsOf = (app: string) =>
    Object.entries(menusOf(app)).flatMap(([title, commands]) =>
      commands.map((command) => ({ ...command, path: [title, command.label] })),
    )

  const frontWindow = () => desk.windows().findLast(({ element }) => element.classList.contains('active'))

  return {
    listWindows,
    listNotes: notesShown,
    writeNote,
    openApp({ name, behind }) {
      // Read before the app opens, because opening may make another window active.
      const front = frontWindow()
      const isThere = apps.open(name)
      if (behind) front?.focus()
      return isThere
    },
    listApps: apps.list,
    changeWindow({ window: id, bounds, minimized, fullScreen, zoomed, focus, close }) {
      const window = desk.windows().find((each) => each.id === id)
      if (!window) return false
      // An undefined field leaves that property alone, whereas false switches it off. `minimized:
      // false` is carried out by focusing the window. Closing comes last, after the other changes
      // have been made.
      if (fullScreen !== undefined) window.setFullScreen(fullScreen)
      if (zoomed !== undefined) window.setZoomed(zoomed)
      if (bounds) window.setBounds(bounds)
      if (minimized) window.minimize()
      if (focus || minimized === false) window.focus()
      if (close) window.close()
      return true
    },
    listMenus: ({ app }) =>
      commandsOf(app).map(({ path, keys }) => ({ path, ...(keys === undefined ? {} : { keys }) })),
    runCommand({ app, path, behind }) {
      // Both the menu's title and the command's label must match; joining them makes the two
      // arrays comparable as strings.
      const command = commandsOf(app).find((each) => each.path.join('\n') === path.join('\n'))
      const front = frontWindow()
      command?.run()
      if (behind) front?.focus()
      return command !== undefined
    },
    showAlert: ({ app, ...text }) => showAlert(screen, { ...text, owner: app }, levels.alert),
  }
}
