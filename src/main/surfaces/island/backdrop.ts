import type { Display, Screen } from '../../../platform/screen.ts'
import type { AppWindow } from '../../../platform/windows.ts'
import type { Frame } from '../../../shared/desktop/frame.ts'
import type { IslandBackdrop } from '../../../shared/island/records.ts'
import { centerOf, intersection } from '../rectangles.ts'

const LEAST_EDGE = 8

/** `region` is in fractions of the display. `screenshot` is the JPEG in base64, or empty. */
export type CaptureRegionJpeg = (display: Display, region: Frame) => Promise<{ screenshot: string }>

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
  const region = await captureRegionJpeg(display, {
    x: (part.x - whole.x) / whole.width,
    y: (part.y - whole.y) / whole.height,
    w: part.width / whole.width,
    h: part.height / whole.height,
  }).catch(() => null)
  const jpeg = region?.screenshot
  if (!jpeg) return null
  return { ...part, x: part.x - bounds.x, y: part.y - bounds.y, dataUrl: `data:image/jpeg;base64,${jpeg}` }
}
