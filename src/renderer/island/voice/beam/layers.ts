// The backgrounds of the blobs and the core. They read the variables that the loop writes on the host.

import type { CSSProperties } from 'react'
import { clamp } from '../../../../shared/util/clamp.ts'
import { rgbWithAlpha } from './colors.ts'

/** `x` is the resting offset from the centre. All in pixels. */
export const BLOBS = [
  { x: 0, w: 74, h: 46 },
  { x: -40, w: 60, h: 40 },
  { x: 42, w: 60, h: 40 },
  { x: -80, w: 54, h: 32 },
  { x: 82, w: 54, h: 32 },
  { x: -118, w: 46, h: 26 },
  { x: 120, w: 46, h: 26 },
]

/**
 * The id keeps the variables of several beams apart: `w` with the id `r1` is `--vb-w-r1`.
 */
export const beamVar = (name: string, id: string) => `--vb-${name}-${id}`
/**
 * The fallback keeps the CSS valid until the variable is written. The default of 1 suits factors;
 * offsets must pass a length such as `0px`.
 */
const reader =
  (id: string) =>
  (name: string, unset: number | string = 1) =>
    `var(${beamVar(name, id)}, ${unset})`

function beamBlobX(index: number, id: string): string {
  const read = reader(id)
  // The shared and the own offset are added first, then scaled around the centre. `BLOBS.x` is not
  // added here, so a blob sits in the middle until its `x` variable is written.
  return `calc(50% + (${read('cx', '0px')} + ${read(`x${index}`, '0px')}) * ${read('w')} * ${read('z')})`
}

interface BlobOptions {
  id: string
  colors: string[]
  alpha: number
  widthScale: number
  heightScale: number
  offsetY: number
  fadePercent: number
  count?: number
}

export function beamBlobGradients(options: BlobOptions): string {
  const { id, colors, alpha, widthScale, heightScale, offsetY, fadePercent, count } = options
  const read = reader(id)
  const gradients = BLOBS.slice(0, count).map((blob, index) => {
    // Colours repeat when there are fewer of them than blobs.
    const solid = colors[index % colors.length]!
    const width = `calc(${Math.round(blob.w * widthScale)}px * ${read('w')} * ${read('z')})`
    const height = `calc(${Math.round(blob.h * heightScale)}px * ${read('h')} * ${read(`l${index}`)} * ${read('z')})`
    // A positive `offsetY` puts the centre below the bottom edge, so less than half of the ellipse
    // shows.
    const y = `calc(100% + (${offsetY}px + ${read(`y${index}`, '0px')}) * ${read('z')})`
    const color = alpha < 1 ? rgbWithAlpha(solid, alpha) : solid
    return `radial-gradient(ellipse ${width} ${height} at ${beamBlobX(index, id)} ${y}, ${color} 0%, transparent ${fadePercent}%)`
  })
  return gradients.join(', ')
}

interface CoreOptions {
  id: string
  coreIntensity: number
  rangeWidth: number
  rangeHeight: number
}

/** The style of the element that paints the white core. An intensity above 1 grows it in two stages. */
export function beamCoreCss({ id, coreIntensity, rangeWidth, rangeHeight }: CoreOptions): CSSProperties {
  const read = reader(id)
  const boost = clamp(coreIntensity - 1, 0, 2)
  // The first unit of boost goes to `a` and the second to `b`. An intensity of 2.5 gives a boost
  // of 1.5, so `a` is 1 and `b` is 0.5.
  const [a, b] = [Math.min(1, boost), Math.max(0, boost - 1)]
  const growth = 1 + 0.3 * boost
  const width = `calc(${120 * growth * rangeWidth}px * ${read('w')})`
  const height = `calc(${70 * growth * rangeHeight}px * (${read('h')} + ${read('bh', 0)}))`
  // The stops stay in rising order at both extremes: 0, 40 and 72 percent without a boost, and 72,
  // 80 and 94 percent at the full boost of 2.
  const stops = [
    'white 0%',
    `white ${45 * a + 27 * b}%`,
    `rgba(255, 255, 255, ${Math.min(1, 0.55 + 0.35 * a + 0.1 * b)}) ${40 + 25 * a + 15 * b}%`,
    `transparent ${72 + 14 * a + 8 * b}%`,
  ]
  // Below 1 the intensity only dims: 0.3 gives 0.48. The core is invisible until `glow` is
  // written, because its fallback is 0.
  const brightness = Math.min(1, coreIntensity) * (1.6 + 1.4 * boost)
  return {
    background: `radial-gradient(ellipse ${width} ${height} at 50% calc(100% + ${read('cy', '0px')}), ${stops.join(', ')})`,
    clipPath: read('clip-below', 'none'),
    opacity: `calc(${read('opacity')} * min(1, ${read('glow', 0)} * ${brightness}) * var(--voice-core-light-opacity, 1))`,
  }
}
