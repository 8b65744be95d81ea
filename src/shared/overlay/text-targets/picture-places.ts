import type { Frame } from '../../desktop/frame.ts'
import { intersectHighlightRect } from '../highlight/rects.ts'

/** A picture's size in pixels. */
interface PictureSize {
  width: number
  height: number
}

/** Where a region of the screen lies in a picture of the display; null when it is not on the display. */
export function frameInPicture(region: Frame, display: Frame, picture: PictureSize): Frame | null {
  const part = intersectHighlightRect(region, display)
  if (!part || part.w < 1 || part.h < 1) return null
  const [across, down] = [picture.width / display.w, picture.height / display.h]
  const [x, y] = [Math.floor((part.x - display.x) * across), Math.floor((part.y - display.y) * down)]
  return { x, y, w: Math.ceil(part.w * across), h: Math.ceil(part.h * down) }
}

/** Where something in a picture of the display lies on the screen. */
export function frameOnScreen({ x, y, w, h }: Frame, display: Frame, picture: PictureSize): Frame {
  const [across, down] = [display.w / picture.width, display.h / picture.height]
  return { x: display.x + x * across, y: display.y + y * down, w: w * across, h: h * down }
}
