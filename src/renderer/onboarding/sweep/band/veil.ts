import { clamp } from '../../../../shared/util/clamp.ts'
import type { Veil } from '../cut-old-page.ts'
import { smooth } from '../wave/easing.ts'

const COLUMNS = 96
const ROW_PX = 4

interface VeilShape {
  /** Half the width of the soft edge, in pixels. */
  zone: number
  /** The length of the page in the direction of the band, and its breadth across. */
  along: number
  breadth: number
  /** How far the front stays behind at its ends. */
  lag: number
  /** The share of the breadth at which the front is foremost. */
  center: number
  isSideways: boolean
  /** The band runs from the far end of the page. */
  isFar: boolean
}

/**
 * Draws an image that is clear before the front and opaque after it, with a soft edge. `crest` is where in the image the
 * front is foremost, and `length` how long the image is. Returns nothing without a canvas to draw on.
 */
export function veilOf({ zone, along, breadth, lag, center, isSideways, isFar }: VeilShape) {
  const crest = lag + zone
  const rows = Math.ceil((crest + zone + 1.5 * along) / ROW_PX)
  const canvas = document.createElement('canvas')
  const context = canvas.getContext('2d')
  if (!context) return
  Object.assign(canvas, isSideways ? { width: rows, height: COLUMNS } : { width: COLUMNS, height: rows })
  const picture = context.createImageData(canvas.width, canvas.height)
  for (let i = 0; i < COLUMNS; i += 1) {
    const bow = clamp(((i + 0.5) / COLUMNS - center) / 0.5, -1, 1)
    const front = crest - lag * bow * bow
    for (let j = 0; j < rows; j += 1) {
      const row = isFar ? rows - 1 - j : j
      const at = isSideways ? i * rows + row : row * COLUMNS + i
      picture.data[4 * at + 3] = Math.round(255 * smooth(front - zone, front + zone, (j + 0.5) * ROW_PX))
    }
  }
  context.putImageData(picture, 0, 0)
  const length = rows * ROW_PX
  const size = isSideways ? { width: length, height: breadth } : { width: breadth, height: length }
  return { crest, length, veil: { image: canvas.toDataURL(), ...size } satisfies Veil }
}
