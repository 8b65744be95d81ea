/*
 * Reports the windows on screen with their owners and layers, and the alerts among them a second
 * time as system dialogs.
 */
import type { SystemDialogs } from '../../../../src/helper/program/back.ts'
import { flat, isOnScreen, type Sight } from '../sight.ts'

export const createSystemDialogBack = (sight: Sight): SystemDialogs => ({
  async read() {
    const windows = (await sight.windows()).filter(isOnScreen)
    // Without trust, the alerts are still listed as windows but not told apart as dialogs.
    const alerts = sight.isTrusted() ? windows.filter(({ alert }) => alert) : []
    return {
      windows: windows.map(({ app, level, bounds }) => {
        return { owner: app.name, bundle: app.bundle, pid: app.pid, layer: level, ...flat(bounds) }
      }),
      ax: alerts.map(({ app, title, bounds }) => {
        return { pid: app.pid, subrole: 'AXSystemDialog', title, ...flat(bounds) }
      }),
      pressure: 1,
    }
  },
})
