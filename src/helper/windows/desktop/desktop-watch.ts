import type { DesktopWatch } from '../../program/back.ts'
import type { OpenWindows } from './open-windows.ts'

const LOOK_EVERY_MS = 50

export const createDesktopWatch = (windows: Pick<OpenWindows, 'front' | 'programOf'>): DesktopWatch => ({
  async start({ appCameForward }) {
    let frontPid = windows.programOf(windows.front()).pid
    setInterval(() => {
      const { name, exe, pid } = windows.programOf(windows.front())
      if (!name || pid === frontPid) return
      frontPid = pid
      appCameForward({ name, bundle: exe, pid, at: Date.now() })
    }, LOOK_EVERY_MS)
    // Windows tells when the last input was, but not whether the helper itself has sent it.
    return false
  },
})
