import type { Display, Rectangle, Screen } from '../../../platform/screen.ts'
import type { AppWindow } from '../../../platform/windows.ts'
import type { IslandBackdrop } from '../../../shared/island/records.ts'
import { centerOf, intersection } from '../rectangles.ts'

const LEAST_EDGE = 8

/** `region` is in fractions of the display. Returns the JPEG in base64, or null. */
export type CaptureRegionJpeg = (display: Display, region: Rectangle) => Promise<string | null>

/** Returns a picture of the screen behind the window, or null when there is none. */
export async function captureIslandBackdrop(
  window: AppWindow | null,
  screen: Screen,
  captureRegionJpeg: CaptureRegionJpeg,
): Promise<IslandBackdrop | null> {
  if (!window?.isVisible()) return null
  const bounds = window.bounds()
  const display = screen.displayNearest(centerOf(bounds))
  const whole = display.bounds
  const part = intersection(bounds, whole)
  if (part.width < LEAST_EDGE || part.height < LEAST_EDGE) return null
  const jpeg = await captureRegionJpeg(display, {
    x: (part.x - whole.x) / whole.width,
    y: (part.y - whole.y) / whole.height,
    width: part.width / whole.width,
    height: part.height / whole.height,
  }).catch(() => null)
  if (!jpeg) return null
  return { ...part, x: part.x - bounds.x, y: part.y - bounds.y, dataUrl: `data:image/jpeg;base64,${jpeg}` }
}
