/*
 * Takes unredacted PNG pictures of a display or of a single macOS window, and finds the folder for
 * the user's own screenshots. Both captures ask `screenCaptureAllowed` before they start and again
 * before they hand out bytes, so switching capture off midway gives null. A window picture passes
 * through a temporary file, which is removed after success and after failure.
 */
import { readFile, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { toolOutput } from '../../../../platform/tool-output.ts'
import { physicalSize } from './displays.ts'
import type { CaptureSourcesDeps } from './sources.ts'

const SCREENCAPTURE_TIMEOUT_MS = 5000
const DEFAULTS_TIMEOUT_MS = 2000

interface PngCaptureDeps extends Pick<CaptureSourcesDeps, 'screen' | 'screenCaptureAllowed' | 'withStealth'> {
  os: Pick<OperatingSystem, 'name' | 'run' | 'path' | 'homeFolder'>
}

export type PngCapture = ReturnType<typeof createPngCapture>

/** Full-size pictures without redaction. Callers check first whether the screen may be pictured. */
export function createPngCapture({ os, screen, screenCaptureAllowed, withStealth }: PngCaptureDeps) {
  // Gives overlapping window captures of this process different file names.
  let files = 0

  return {
    /** The display under the pointer. */
    async captureDisplayPng(): Promise<Uint8Array | null> {
      if (!screenCaptureAllowed()) return null
      const display = screen.displayNearest(screen.pointer())
      const sources = await withStealth(() => screen.capture(physicalSize(display))).catch(() => [])
      // A lone source is taken whatever its id. Among several only the exact id counts, since
      // another source would show the wrong display.
      const source =
        sources.length === 1 ? sources[0] : sources.find(({ displayId }) => displayId === display.id)
      return source?.image.length && screenCaptureAllowed() ? source.image : null
    },

    /** One window, also when others cover it. macOS only. */
    async captureWindowPng(windowId: number): Promise<Uint8Array | null> {
      // `!(windowId > 0)` also turns away NaN, which `windowId <= 0` would let through.
      if (os.name !== 'darwin' || !screenCaptureAllowed() || !(windowId > 0)) return null
      const file = join(tmpdir(), `jarn-window-${process.pid}-${++files}.png`)
      const args = ['-x', '-o', '-t', 'png', '-l', String(Math.trunc(windowId)), file]
      try {
        const { code } = await os.run('/usr/sbin/screencapture', args, {
          timeoutMs: SCREENCAPTURE_TIMEOUT_MS,
        })
        // Without this `await`, `finally` could delete the file before it is read, and a failed
        // read would escape the `catch`.
        return code === 0 && screenCaptureAllowed() ? await readFile(file) : null
      } catch {
        return null
      } finally {
        await rm(file, { force: true }).catch(() => {})
      }
    },

    /** Where the user's own screenshots go. */
    async screenshotFolder(): Promise<string> {
      const { path, homeFolder } = os
      if (os.name !== 'darwin') return path.join(homeFolder, 'Pictures', 'Screenshots')
      const args = ['read', 'com.apple.screencapture', 'location']
      const setting = (
        await toolOutput(os, '/usr/bin/defaults', args, { timeoutMs: DEFAULTS_TIMEOUT_MS })
      ).trim()
      const folder = setting.startsWith('~/') ? path.join(homeFolder, setting.slice(2)) : setting
      // A relative path, a missing folder or a plain file falls back to the desktop folder.
      const exists = path.isAbsolute(folder) && (await stat(folder).catch(() => null))?.isDirectory()
      return exists ? folder : path.join(homeFolder, 'Desktop')
    },
  }
}
