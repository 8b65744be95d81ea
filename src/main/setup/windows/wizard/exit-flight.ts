import type { Rectangle } from '../../../../platform/screen.ts'
import type { ExitFlightPayload } from '../../../../shared/ipc/overlay.ts'
import type { ExitFlightRequest } from '../../../../shared/ipc/setup.ts'
import { NOTCH_CENTER_Y } from '../../../../shared/setup/notch-centre.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { contains } from '../../../surfaces/rectangles.ts'

const FLIGHT_END_SCALE = 0.32

/**
 * Plans the second leg of the character's flight, from the top edge of the window to the notch. Returns null when the
 * overlay can't fly it.
 */
export function planExitFlight(
  { x, y, size, scale, totalMs }: ExitFlightRequest,
  window: Rectangle,
  overlay: Rectangle,
  sentAt: number,
): ExitFlightPayload | null {
  const start = { x: window.x + x - overlay.x, y: window.y - overlay.y }
  if (!contains({ ...overlay, x: 0, y: 0 }, start)) return null
  const inside = Math.max(0, y)
  const above = start.y - NOTCH_CENTER_Y
  if (above <= 1) return null
  const share = clamp(Math.sqrt(inside / (inside + above)), 0.3, 0.75)
  const startInMs = Math.round(totalMs * share)
  return {
    x: Math.round(start.x),
    y: Math.round(start.y),
    toX: Math.round(overlay.width / 2),
    toY: NOTCH_CENTER_Y,
    size: Math.round(size),
    scale,
    endScale: FLIGHT_END_SCALE,
    startInMs,
    durMs: Math.max(1, totalMs - startInMs),
    sentAt,
  }
}
