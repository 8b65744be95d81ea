import type { TextInRegion } from '../../../desktop/perception/elements/read-pixel-rows.ts'
import { isVisible } from '../../../desktop/windows/app-windows.ts'
import type { Windows } from '../../../desktop/windows/install.ts'
import { userTopWindow } from '../../loop/checks/probe/user-top-window.ts'

/** Returns a function that reads the text of a process's top window by OCR, on Windows. */
export const createWinOcrWindowText =
  (listWindows: Windows['listWindows'], textInRegion: TextInRegion) =>
  async (pid: number): Promise<string | null> => {
    const { windows } = await listWindows({ quiet: true })
    const window = userTopWindow(windows.filter((each) => each.pid === pid))
    const lines = window && isVisible(window) ? await textInRegion(window) : null
    return lines?.map(({ text }) => text).join('\n') || null
  }
