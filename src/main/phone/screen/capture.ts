import type { Display, Screen } from '../../../platform/screen.ts'
import type { Frame } from '../../../shared/desktop/frame.ts'
import { pause } from '../../../shared/util/pause.ts'
import { encodeJpeg, jpegDataUrl } from '../../desktop/perception/images/jpeg.ts'
import { redactedJpeg } from '../../desktop/perception/images/redacted-jpeg.ts'

const SETTLE_FIRST_MS = 700
const SETTLE_MAX_MS = 3000
const SETTLE_EVERY_MS = 350
/** The size of a picture of a still screen varies by less than this share. */
const STILL = 0.015
const SCREENSHOT_CHARS = 230_000
/** The widths and JPEG qualities that are tried until the picture is small enough. */
const SCREENSHOT_SIZES = [
  [1100, 60],
  [900, 50],
  [700, 40],
] as const

export interface Screenshot {
  /** A JPEG data URL. */
  url: string
  /** The display's name, when there are several. */
  where?: string
}

interface CaptureDeps {
  screen: Pick<Screen, 'displays' | 'displayNearest' | 'pointer' | 'capture'>
  screenCaptureAllowed(): boolean
  /** Where password managers and private windows show now. The pictures are black there. Rejects when unknown. */
  privateAreas(): Promise<Frame[]>
}

export type PhoneCapture = ReturnType<typeof createPhoneCapture>

/** Pictures of a whole display for the phones. */
export function createPhoneCapture({ screen, screenCaptureAllowed, privateAreas }: CaptureDeps) {
  /** Without the id of a present display, it is the one under the pointer. Returns null when there is no picture. */
  async function capture(maxWidth: number, quality: number, displayId?: number) {
    if (!screenCaptureAllowed()) return null
    try {
      const display =
        screen.displays().find(({ id }) => id === displayId) ?? screen.displayNearest(screen.pointer())
      const { width, height } = display.bounds
      const scale = Math.min(1, maxWidth / width)
      const size = { width: Math.round(width * scale), height: Math.round(height * scale) }
      const [sources, before] = await Promise.all([screen.capture(size), privateAreas()])
      // A private window may have opened or moved while the picture was taken.
      const areas = [...before, ...(await privateAreas())]
      const source =
        sources.find((each) => each.displayId === display.id) ??
        (sources.length === 1 ? sources[0] : undefined)
      if (!source?.image.length) return null
      const redaction = { rows: [], areas, covered: display.bounds, fit: () => size, quality }
      // Without the detour over a bitmap there is far less garbage to collect.
      const jpeg =
        areas.length > 0
          ? (await redactedJpeg(source.image, redaction))?.bytes
          : await encodeJpeg(source.image, quality)
      // The user may have switched capture off meanwhile.
      if (!jpeg || !screenCaptureAllowed()) return null
      return { url: jpegDataUrl(jpeg.toString('base64')), display }
    } catch {
      return null
    }
  }

  /** Waits until the screen no longer changes, but not for long. */
  async function settle(): Promise<void> {
    await pause(SETTLE_FIRST_MS)
    const deadline = Date.now() + SETTLE_MAX_MS
    let previous = 0
    while (Date.now() < deadline) {
      const size = (await capture(320, 30))?.url.length ?? 0
      if (previous > 0 && Math.abs(size - previous) < previous * STILL) return
      previous = size
      await pause(SETTLE_EVERY_MS)
    }
  }

  return {
    capture,

    async screenshot(): Promise<Screenshot | null> {
      if (!screenCaptureAllowed()) return null
      await settle()
      for (const [width, quality] of SCREENSHOT_SIZES) {
        const picture = await capture(width, quality)
        if (!picture) return null
        const { url, display } = picture
        if (url.length >= SCREENSHOT_CHARS) continue
        return screen.displays().length > 1 ? { url, where: display.label || 'Display' } : { url }
      }
      return null
    },

    displayList: () =>
      screen
        .displays()
        .map(({ id, label }: Display, index) => ({ id, name: label || `Display ${index + 1}` })),
  }
}
