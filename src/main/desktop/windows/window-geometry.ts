/*
 * Implements the geometry provider on top of the shared window list and the move and raise
 * operations. Placing looks the target up in the current list and hands the window found to
 * moveWindow, while raising passes the target on without a listing.
 */
import type { DesktopWindow, WindowTarget } from '../../../shared/ipc/windows.ts'
import type { WindowChanges } from './window-changes.ts'
import type { FrameTarget, WindowGeometryProvider } from './window-frames.ts'
import type { WindowLists } from './window-list.ts'

interface WindowGeometryDeps
  extends Pick<WindowLists, 'listWindows'>,
    Pick<WindowChanges, 'moveWindow' | 'raiseWindow'> {}

/** A window's number within its application: the oldest is the first, whichever is in front. */
function indexWithinApp(window: DesktopWindow, windows: readonly DesktopWindow[]): number {
  // Ids 5 and 9 of one pid get 0 and 1 in whatever order they are listed; z only separates equal
  // ids.
  const isBefore = ({ pid, id, z }: DesktopWindow) =>
    pid === window.pid && (id < window.id || (id === window.id && z < window.z))
  return windows.filter(isBefore).length
}

/** Serves frames from the window list, so that many windows are placed after one listing. */
export function createWindowGeometry(deps: WindowGeometryDeps): WindowGeometryProvider {
  const { listWindows, moveWindow, raiseWindow } = deps

  // A missing or zero id falls back to the index, which must be counted over the same full list.
  const find = (windows: DesktopWindow[], { pid, id, index }: FrameTarget): WindowTarget | undefined =>
    windows.find(
      (window) => window.pid === pid && (id ? window.id === id : indexWithinApp(window, windows) === index),
    )

  return {
    async listWindows() {
      const { windows } = await listWindows()
      return windows.map((window) => ({ ...window, index: indexWithinApp(window, windows) }))
    },

    async setWindowFrame(target, frame) {
      const window = find((await listWindows()).windows, target)
      if (!window) return { ok: false, exact: false }
      const moved = await moveWindow(window, frame)
      // A failed move is given the exact flag that the result type requires.
      return moved.ok ? moved : { ...moved, exact: false }
    },

    raiseWindow: ({ pid, id }, frame) => raiseWindow({ pid, id, ...frame }),
  }
}
