/*
 * Lists and presses the commands of a process's menu bar without opening it on the screen. Both
 * ways first look for a classic bar with `barOf` and pass the call on to `drawnMenus` when there
 * is none. Otherwise `readMenu` walks the whole bar into a flat list of commands with their paths;
 * `list` returns it without the command numbers, and `press` finds the path in it and posts its
 * number to the window.
 */
import type { MenuItem, Menus } from '../../program/back.ts'
import { Refusal } from '../../program/commands/command.ts'
import type { OpenWindows } from '../desktop/open-windows.ts'
import type { Rights } from '../input/rights.ts'
import type { WindowsApi } from '../system/api.ts'
import { readText } from '../system/text.ts'
import { plainLabel } from './plain-label.ts'

const TITLE_ROOM = 256
const MAX_DEPTH = 6

const COMMAND = 0x111
const INIT_MENU_POPUP = 0x117
const ABORT_IF_HUNG = 2
const ANSWER_MS = 500

const BY_POSITION = 0x400
/** Greyed or disabled. */
const OFF = 3
const CHECKED = 8
const SEPARATOR = 0x800

interface Found extends MenuItem {
  /** The command that the program gets. */
  command: number
}

/**
 * The menu bars of classic programs, which can be read and pressed while they are closed. `drawnMenus` has those of the
 * others.
 */
export function createMenus(
  api: WindowsApi,
  windows: Pick<OpenWindows, 'list' | 'isHung'>,
  rights: Pick<Rights, 'checkWindow'>,
  drawnMenus?: Menus,
): Menus {
  function barOf(pid: number): { window: number; bar: number } | undefined {
    const own = windows.list().filter((window) => window.pid === pid)
    if (own.length === 0) throw new Refusal('not-running')
    const bars = own.map(({ id }) => ({ window: id, bar: api.GetMenu(id) }))
    const found = bars.find(({ bar }) => bar && api.GetMenuItemCount(bar) > 0)
    // A classic bar is refused when its window hangs, and a missing one only when there is no
    // `drawnMenus`. So undefined is returned only where `drawnMenus` exists, on which the `!` in
    // `list` and `press` relies.
    if (found ? windows.isHung(found.window) : !drawnMenus) throw new Refusal('menu-bar')
    return found
  }

  function readMenu(window: number, menu: number, above: readonly string[]): Found[] {
    return [...Array(Math.max(0, api.GetMenuItemCount(menu))).keys()].flatMap((place): Found[] => {
      const state = api.GetMenuState(menu, place, BY_POSITION)
      // The shortcut follows a tab: "&Save\tCtrl+S" gives the title "&Save" and the keys "Ctrl+S".
      // Without a tab `keys` is undefined and is left out of the item.
      const [title = '', keys] = readText(
        (text, room) => api.GetMenuStringW(menu, place, text, room, BY_POSITION),
        TITLE_ROOM,
      ).split('\t')
      const path = [...above, plainLabel(title)]
      const below = api.GetSubMenu(menu, place)
      if (below) {
        // A command's path has at most six titles; a menu below the sixth isn't read, which also
        // ends the walk through a very deep menu.
        if (path.length >= MAX_DEPTH) return []
        // Programs bring a menu up to date right before it opens.
        api.SendMessageTimeoutW(window, INIT_MENU_POPUP, below, BigInt(place), ABORT_IF_HUNG, ANSWER_MS, [
          null,
        ])
        return readMenu(window, below, path)
      }
      if (!title || state & SEPARATOR) return []
      return [
        {
          path,
          enabled: (state & OFF) === 0,
          checked: (state & CHECKED) !== 0,
          ...(keys && { keys }),
          command: api.GetMenuItemID(menu, place),
        },
      ]
    })
  }

  return {
    async list(pid, open) {
      const classic = barOf(pid)
      if (!classic) return drawnMenus!.list(pid, open)
      const { window, bar } = classic
      return { items: readMenu(window, bar, []).map(({ command, ...item }) => item), partial: false }
    },
    async press(pid, path) {
      const classic = barOf(pid)
      if (!classic) return drawnMenus!.press(pid, path)
      const { window, bar } = classic
      // Read anew for each press, so that the state and the command number are current.
      const items = readMenu(window, bar, [])
      // A tab can't occur in a title, which ends at the first one, so two different paths never
      // join to the same text. Of equal paths the first item wins.
      const item = items.find((each) => each.path.join('\t') === path.join('\t'))
      if (!item) {
        // Names the first title that no item has at its depth. When each title exists but not
        // together, as "Word Wrap" below "File" when it is in "Edit", the last title is named.
        const missing = path.find((title, depth) => !items.some((each) => each.path[depth] === title))
        throw new Refusal('not-found', { missing: missing ?? path.at(-1) })
      }
      if (!item.enabled) throw new Refusal('disabled')
      // Comes before the message, so that a refusal thrown here leaves the program untouched.
      rights.checkWindow(window)
      // Not sent: the command may open a dialog, and would answer only when that is closed.
      api.PostMessageW(window, COMMAND, item.command, 0)
    },
  }
}
