import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { DisplaySafeArea } from '../screen.ts'

const READ_TIMEOUT_MS = 3000

/** Prints one row for each screen: its display id, its top inset and the width left of the camera cutout. */
const SCRIPT = `ObjC.import('AppKit')
JSON.stringify($.NSScreen.screens.js.map((screen) => [
  screen.deviceDescription.objectForKey('NSScreenNumber').js,
  screen.safeAreaInsets.top,
  screen.auxiliaryTopLeftArea.size.width,
]))`

/** Asks macOS for the displays' camera cutouts, which Electron doesn't report. Empty when that fails. */
export async function readSafeAreas(): Promise<Map<number, DisplaySafeArea>> {
  try {
    const { stdout } = await promisify(execFile)('/usr/bin/osascript', ['-l', 'JavaScript', '-e', SCRIPT], {
      timeout: READ_TIMEOUT_MS,
    })
    const rows = JSON.parse(stdout) as [id: number, top: number, leftWidth: number][]
    return new Map(
      rows
        .filter(([, top]) => Number.isFinite(top))
        .map(([id, top, leftWidth]) => [id, leftWidth > 0 ? { top, leftWidth } : { top }]),
    )
  } catch (error) {
    console.warn('[island] safeAreaInsets failed — using heuristic:', error)
    return new Map()
  }
}
