/*
 * Turns replies of the macOS helper daemon into the front application, the owner of the focused
 * window, the focused element and the element at a point. Each read asks macBackend for the
 * backend anew and unwraps the reply with resultOf, which makes a failed reply null. A rejected
 * call is not caught here and reaches the caller.
 */
import type { Point } from '../../../platform/screen.ts'
import type { AxRpcReply } from '../../../shared/desktop/helper/daemon.ts'
import type { AxBackend } from '../helper/ax-backend.ts'
import { readWindowRows } from '../windows/window-rows.ts'
import type { FocusOwner, WindowOwner } from './focus-owner.ts'
import { type AppRef, namedIn } from './same-app.ts'

interface DaemonFocusReadsDeps extends Pick<FocusOwner, 'focusOwnerWindow'> {
  /** Returns the macOS helper daemon's backend. */
  macBackend(): {
    app: Pick<AxBackend['app'], 'frontApp' | 'listWindows'>
    ax: Pick<AxBackend['ax'], 'focusedElement' | 'hitTest'>
  }
  selfPid: number
}

const resultOf = (reply: AxRpcReply) => (reply.ok ? reply.result : null)

/** Reads the focus through the daemon, without starting a process. */
export function createDaemonFocusReads({ macBackend, focusOwnerWindow, selfPid }: DaemonFocusReadsDeps) {
  return {
    async frontmost(): Promise<AppRef | null> {
      return namedIn(resultOf(await macBackend().app.frontApp()) ?? {})
    },

    /** Undefined means that the helper gave no answer; null means no window. */
    async windowOwner(front: AppRef): Promise<WindowOwner | null | undefined> {
      const { windows, titles } = resultOf(await macBackend().app.listWindows(false)) ?? {}
      // A failed reply has become an empty object by now, so the missing array means no answer. An
      // empty array goes on to focusOwnerWindow.
      if (!Array.isArray(windows)) return undefined
      return focusOwnerWindow(readWindowRows(windows), front, selfPid, titles === true)
    },

    focused: async () => resultOf(await macBackend().ax.focusedElement()),
    hitTest: async (point: Point) => resultOf(await macBackend().ax.hitTest(point)),
  }
}
