import type { Point } from '../../desktop/frame.ts'
import { dist } from './path.ts'

/** The radii of the two passes, in pixels. */
export interface StrokeStyle {
  halo: number
  radius: number
}

interface RgbaImage {
  data: Uint8Array
  width: number
  height: number
}

const HALO_RGB = [255, 255, 255]
/** The note that goes with the picture calls the mark blue. */
const CORE_RGB = [20, 110, 255]

function stamp({ data, width, height }: RgbaImage, centre: Point, radius: number, rgba: number[]): void {
  const [right, bottom] = [Math.min(width - 1, centre.x + radius), Math.min(height - 1, centre.y + radius)]
  for (let y = Math.max(0, Math.floor(centre.y - radius)); y <= bottom; y++)
    for (let x = Math.max(0, Math.floor(centre.x - radius)); x <= right; x++)
      if ((x - centre.x) ** 2 + (y - centre.y) ** 2 <= radius ** 2) data.set(rgba, (y * width + x) * 4)
}

function drawPass(image: RgbaImage, points: readonly Point[], radius: number, rgb: number[]): void {
  const rgba = [...rgb, 255]
  for (const [at, to] of points.entries()) {
    const from = points[at - 1] ?? to
    const steps = Math.max(1, Math.ceil(dist(from, to)))
    for (let step = 1; step <= steps; step++) {
      const share = step / steps
      stamp(image, { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share }, radius, rgba)
    }
  }
}

/** Draws a blue line with a white edge into the image. `points` are in its pixels. */
export function drawStroke(image: RgbaImage, points: readonly Point[], style: StrokeStyle): void {
  drawPass(image, points, style.halo, HALO_RGB)
  drawPass(image, points, style.radius, CORE_RGB)
}
