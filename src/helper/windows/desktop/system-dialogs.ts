import type { SystemDialogs } from '../../program/back.ts'
import type { OpenWindows } from './open-windows.ts'
import type { Processes } from './processes.ts'

/** Jarn counts what stays above the ordinary windows as a layer above 0. */
const TOPMOST_LAYER = 8

/** The windows among which Jarn looks for the system's own dialogs. */
export const createSystemDialogs = (
  windows: Pick<OpenWindows, 'list'>,
  processes: Pick<Processes, 'programOf'>,
): SystemDialogs => ({
  async read() {
    return {
      windows: windows
        .list()
        .filter(({ minimized }) => !minimized)
        .map(({ pid, bounds, topmost }) => {
          const { name, exe } = processes.programOf(pid)
          return {
            owner: name,
            bundle: exe.toLowerCase(),
            pid,
            layer: topmost ? TOPMOST_LAYER : 0,
            ...bounds,
          }
        }),
    }
  },
})
