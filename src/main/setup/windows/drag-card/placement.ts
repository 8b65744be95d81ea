import type { Point, Rectangle } from '../../../../platform/screen.ts'
import type { Frame } from '../../../../shared/desktop/frame.ts'
import { clamp } from '../../../../shared/util/clamp.ts'

export const CARD_SIZE = { width: 340, height: 156 }
const GAP = 12

/** Below System Settings if there is room, else left or right of it, else over its bottom left corner. */
export function placeBesideSettings(
  settings: Frame,
  area: Rectangle,
  { width, height } = CARD_SIZE,
  gap = GAP,
): Point {
  const right = settings.x + settings.w
  const bottom = settings.y + settings.h
  const clampX = (x: number) => clamp(x, area.x, Math.max(area.x, area.x + area.width - width))
  const clampY = (y: number) => clamp(y, area.y, Math.max(area.y, area.y + area.height - height))
  const at = (x: number, y: number): Point => ({ x: Math.round(x), y: Math.round(y) })

  if (bottom + gap + height <= area.y + area.height) return at(clampX(right - width), bottom + gap)
  if (settings.x - gap - width >= area.x) return at(settings.x - gap - width, clampY(bottom - height))
  if (right + gap + width <= area.x + area.width) return at(right + gap, clampY(bottom - height))
  return at(clampX(settings.x), clampY(bottom - height))
}

/** Where the card waits while System Settings has no window. */
export const cornerOf = (area: Rectangle): Point => ({
  x: area.x + area.width - CARD_SIZE.width - GAP,
  y: area.y + area.height - CARD_SIZE.height - GAP,
})
