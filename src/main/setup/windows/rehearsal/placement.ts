import type { Point, Rectangle } from '../../../../platform/screen.ts'
import { clamp } from '../../../../shared/util/clamp.ts'

/** `pad` is the transparent margin around the drawing, and `gap` the space between the drawing and its anchor. */
export const REHEARSAL = { width: 400, height: 320, pad: 32, gap: 16 }

/** Beside the anchor if there is room, else below it. */
export function placeFor(anchor: Rectangle, area: Rectangle, { width, height, pad, gap } = REHEARSAL): Point {
  const right = anchor.x + anchor.width + gap - pad
  const left = anchor.x - gap - width + pad
  const centred = {
    x: anchor.x + (anchor.width - width) / 2,
    y: anchor.y + (anchor.height - height) / 2,
  }
  const { x, y } =
    right + width <= area.x + area.width
      ? { x: right, y: centred.y }
      : left >= area.x
        ? { x: left, y: centred.y }
        : { x: centred.x, y: anchor.y + anchor.height + gap - pad }
  return {
    x: Math.round(clamp(x, area.x, Math.max(area.x, area.x + area.width - width))),
    y: Math.round(clamp(y, area.y, Math.max(area.y, area.y + area.height - height))),
  }
}
