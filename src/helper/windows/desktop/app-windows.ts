import { type Frame, grown, liesInside } from '../../../shared/desktop/frame.ts'
import type { HelperWindow } from '../../../shared/desktop/helper/commands.ts'
import type { WindowChanges, WindowChoice, Windows } from '../../program/back.ts'
import { Refusal, shows } from '../../program/commands/command.ts'
import type { Rights } from '../input/rights.ts'
import { mouseEvent, sendInput } from '../input/send-input.ts'
import type { WindowsApi } from '../system/api.ts'
import type { Rect } from '../system/places.ts'
import { frameInPixels, placeMonitors, readMonitors } from './displays.ts'
import type { OpenWindow, OpenWindows } from './open-windows.ts'
import type { Processes } from './processes.ts'

const MAXIMIZE = 3
const MINIMIZE = 6
const RESTORE = 9
const CLOSE = 0x10
const KEEP_ORDER = 4
const KEEP_FRONT = 0x10
/** Returns at once when the program hangs. */
const ASYNC = 0x4000

const ROOT_OWNER = 3

/** How long a program may take to do what its window was told. */
const CHANGE_MS = 500
const RAISE_MS = 300

const never = new AbortController().signal

/** Points that are no whole pixels move a frame by up to one. */
const isAt = (one: Frame, other: Frame) =>
  liesInside(one, grown(other, 1)) && liesInside(other, grown(one, 1))

/** The windows that a person sees as such. */
export function createAppWindows(
  api: WindowsApi,
  windows: OpenWindows,
  processes: Pick<Processes, 'programOf'>,
  rights: Pick<Rights, 'checkWindow'>,
): { windows: Windows; windowChanges: WindowChanges } {
  const listed = () => windows.list().filter(({ ordinary }) => ordinary)

  function find({ pid, id, at }: WindowChoice): OpenWindow {
    const found = listed().find(
      (window) => window.pid === pid && (id ? window.id === id : !at || isAt(window.bounds, at)),
    )
    if (!found) throw new Refusal('window-not-found')
    return found
  }

  function rowOf({ id, pid, title, bounds, minimized, maximized, overlay }: OpenWindow): HelperWindow {
    const { name, exe } = processes.programOf(pid)
    return {
      id,
      app: name,
      exe,
      pid,
      title,
      ...bounds,
      // Jarn finds the display by the window's place.
      display: 0,
      onScreen: !minimized,
      minimized,
      maximized,
      ...(overlay && { overlay }),
    }
  }

  /** Waits until the window is as wanted, and returns it as it is then. */
  async function changed(choice: WindowChoice, isDone: (window: OpenWindow) => boolean): Promise<OpenWindow> {
    await shows(async () => isDone(find(choice)), CHANGE_MS, never)
    return find(choice)
  }

  async function raise(choice: WindowChoice) {
    const { id, minimized } = find(choice)
    if (minimized) api.ShowWindowAsync(id, RESTORE)
    // A window with an open dialog leaves the front to that.
    const isInFront = async () => [windows.front(), api.GetAncestor(windows.front(), ROOT_OWNER)].includes(id)
    api.SetForegroundWindow(id)
    if (await shows(isInFront, RAISE_MS, never)) return { method: 'raise' }
    // Windows lets only the program that got the last input bring a window forward. An empty event counts as that.
    sendInput(api, [mouseEvent(0)])
    api.SetForegroundWindow(id)
    if (!(await shows(isInFront, RAISE_MS, never))) throw new Refusal('raise-refused')
    return { method: 'raise-after-input' }
  }

  /** With the invisible edge by which the window is resized. */
  function outerRect({ id }: OpenWindow, to: Frame): Rect {
    const inner = windows.boundsOf(id)
    const outer = windows.outerBoundsOf(id)
    const { left, top, right, bottom } = frameInPixels(placeMonitors(readMonitors(api)), to)
    return {
      left: left + outer.left - inner.left,
      top: top + outer.top - inner.top,
      right: right + outer.right - inner.right,
      bottom: bottom + outer.bottom - inner.bottom,
    }
  }

  return {
    windows: {
      async list() {
        return { windows: listed().map(rowOf), titles: true, axTrusted: true }
      },
      async displays() {
        // Jarn's own list of the displays is complete on Windows.
        throw new Refusal('unknown-command')
      },
      async front() {
        const front = windows.front()
        const window = windows.list().find(({ id }) => id === front)
        if (!window) throw new Refusal('no-window')
        return window.bounds
      },
      raise,
    },
    windowChanges: {
      async move(choice, to) {
        const window = find(choice)
        rights.checkWindow(window.id)
        if (window.minimized) throw new Refusal('minimized')
        if (window.maximized) api.ShowWindowAsync(window.id, RESTORE)
        const { id, pid } = window
        const place = async () => {
          const { left, top, right, bottom } = outerRect(window, to)
          api.SetWindowPos(id, 0, left, top, right - left, bottom - top, KEEP_ORDER | KEEP_FRONT | ASYNC)
          return changed({ id, pid }, (now) => isAt(now.bounds, to))
        }
        let { bounds } = await place()
        // A window changes its size when it comes to a monitor with another scale.
        if (!isAt(bounds, to)) ({ bounds } = await place())
        const resized = bounds.w !== window.bounds.w || bounds.h !== window.bounds.h
        return { exact: isAt(bounds, to), resized, applied: bounds }
      },
      async setState(choice, state) {
        const { id, pid, minimized: wasMinimized } = find(choice)
        rights.checkWindow(id)
        api.ShowWindowAsync(id, { minimize: MINIMIZE, maximize: MAXIMIZE, restore: RESTORE }[state])
        const { minimized, maximized } = await changed({ id, pid }, (now) => {
          if (state === 'minimize') return now.minimized
          if (state === 'maximize') return now.maximized && !now.minimized
          return wasMinimized ? !now.minimized : !now.maximized
        })
        return { minimized, maximized }
      },
      async leaveFullScreen() {
        // Only a Mac puts an app's full screen on a space of its own.
        throw new Refusal('unknown-command')
      },
      async close(choice, signal) {
        const { id } = find(choice)
        rights.checkWindow(id)
        api.PostMessageW(id, CLOSE, 0, 0)
        return shows(async () => !listed().some((window) => window.id === id), CHANGE_MS, signal)
      },
    },
  }
}
