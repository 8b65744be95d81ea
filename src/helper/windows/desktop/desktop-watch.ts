import type { DesktopWatch } from '../../program/back.ts'
import { startPoll } from '../../program/poll.ts'
import type { WindowsApi } from '../system/api.ts'
import type { OpenWindows } from './open-windows.ts'

const LOOK_EVERY_MS = { closely: 50, rarely: 1000 }

const INPUT_INFO_SIZE = 8

export function createDesktopWatch(
  api: Pick<WindowsApi, 'GetLastInputInfo' | 'GetTickCount'>,
  windows: Pick<OpenWindows, 'front' | 'programOf'>,
): DesktopWatch {
  let setPace: ReturnType<typeof startPoll> | undefined
  return {
    setPace: (pace) => setPace?.(pace),
    lastInputAt() {
      const info = Buffer.alloc(INPUT_INFO_SIZE)
      info.writeUInt32LE(INPUT_INFO_SIZE)
      api.GetLastInputInfo(info)
      // Both count milliseconds since the start of Windows, and begin again after 49 days.
      return Date.now() - ((api.GetTickCount() - info.readUInt32LE(4)) >>> 0)
    },
    async start({ appCameForward }) {
      let frontPid = windows.programOf(windows.front()).pid
      setPace = startPoll(() => {
        const { name, exe, pid } = windows.programOf(windows.front())
        if (!name || pid === frontPid) return
        frontPid = pid
        appCameForward({ name, bundle: exe, pid, at: Date.now() })
      }, LOOK_EVERY_MS)
      // Windows tells when the last input was, but not whether the helper itself has sent it.
      return false
    },
  }
}
