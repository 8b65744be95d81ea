import type { Point } from '../../../shared/desktop/frame.ts'
import { CANVAS, CARD } from '../../../shared/setup/canvas.ts'

import type { CanvasRect } from './anchors.ts'

export interface Size {
  width: number
  height: number
}

/** Where the canvas lies in the window, in window pixels. */
interface CanvasLayout extends Point {
  scale: number
}

export const OFFSTAGE: Point = { x: CANVAS.width / 2, y: -160 }
export const NOTCH: Point = { x: CANVAS.width / 2, y: 70 }
export const CENTER: Point = { x: CANVAS.width / 2, y: CANVAS.height / 2 }
/** The lower edge of the notch. */
export const NOTCH_POINT: Point = { x: CANVAS.width / 2, y: 44 }
/** Beside the notch, where the character waits for the first ask. */
export const NOTCH_SEAT: Point = { x: CANVAS.width / 2 + 190, y: 52 }

/** Where the character rides when the drawn pointer is at this point. */
export const behindPointer = ({ x, y }: Point): Point => ({ x: x + 46, y: y + 44 })

/** Where the character rests while Jarn explains a target. */
export const parkBelow = ({ x, y, w, h }: CanvasRect): Point => ({ x: x + w / 2, y: y + h + 64 })

const isReal = ({ width, height }: Size) => width > 0 && height > 0

/** Fits the canvas into the display. A windowed stage shows only the part under the setup card. */
export function stageCanvasLayout(display: Size, windowed: boolean, viewport: Size): CanvasLayout {
  const { width, height } = isReal(display) ? display : CANVAS
  const fitted = Math.min(width / CANVAS.width, height / CANVAS.height)
  if (windowed) {
    const scale = isReal(viewport)
      ? Math.max(viewport.width / CARD.width, viewport.height / CARD.height)
      : fitted
    return { x: -CARD.left * scale, y: -CARD.top * scale, scale }
  }
  return { x: (width - CANVAS.width * fitted) / 2, y: (height - CANVAS.height * fitted) / 2, scale: fitted }
}

/** Turns a point of the window into one of the canvas. */
export const toCanvas = (point: Point, { x, y, scale }: CanvasLayout): Point => ({
  x: (point.x - x) / scale,
  y: (point.y - y) / scale,
})

/** Turns a point of the canvas into one of the screen. */
export const toGlobal = (point: Point, origin: Point, { x, y, scale }: CanvasLayout): Point => ({
  x: origin.x + x + point.x * scale,
  y: origin.y + y + point.y * scale,
})
