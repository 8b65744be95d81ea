import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import type { Frame } from '../../../../shared/desktop/frame.ts'
import type { WindowList } from '../../../../shared/ipc/windows.ts'
import { pause } from '../../../../shared/util/pause.ts'

/** Its name depends on the language and the version of macOS. */
const SETTINGS_BUNDLE = 'com.apple.systempreferences'
const OPEN_TIMEOUT_MS = 5000
const FIND_MS = 250
const FIND_MAX_MS = 4000

export type ListWindows = (options: { fresh: true; quiet: true; axProbe: false }) => Promise<WindowList>

/** Returns null while System Settings has no window on the screen. */
export async function settingsFrame(listWindows: ListWindows): Promise<Frame | null> {
  const { windows } = await listWindows({ fresh: true, quiet: true, axProbe: false })
  const window = windows.find(({ bundle, onScreen }) => onScreen && bundle === SETTINGS_BUNDLE)
  return window ? { x: window.x, y: window.y, w: window.w, h: window.h } : null
}

/** Waits for the window of a pane that has just been opened. */
export async function settingsFrameSoon(listWindows: ListWindows): Promise<Frame | null> {
  for (let waited = 0; waited < FIND_MAX_MS; waited += FIND_MS) {
    const frame = await settingsFrame(listWindows).catch(() => null)
    if (frame) return frame
    await pause(FIND_MS)
  }
  return null
}

export const focusSettings = (os: Pick<OperatingSystem, 'run'>) =>
  os.run('/usr/bin/open', ['-b', SETTINGS_BUNDLE], { timeoutMs: OPEN_TIMEOUT_MS })
