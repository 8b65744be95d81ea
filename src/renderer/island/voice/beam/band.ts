/*
 * Paints the bright line of the beam on one canvas and its wide halo on another. Both are cleared
 * and sized first, then the same points are stroked many times in different colours, widths and
 * offsets. The canvases stay sharp here, because the blur is left to CSS. Drawing is in CSS
 * pixels, whatever the pixel ratio.
 */
import type { BeamLevels } from './audio.ts'
import type { BeamConfig } from './config.ts'
import type { BandPoint } from './curve.ts'

/**
 * Beyond this the canvases would cost more to fill, and the blur hides the gain.
 */
const MAX_PIXEL_RATIO = 2
/** Strokes of falling width and rising alpha add up to a soft line. */
const STROKES = [
  { width: 1, alpha: 0.16 },
  { width: 0.72, alpha: 0.2 },
  { width: 0.46, alpha: 0.26 },
  { width: 0.22, alpha: 0.34 },
]
/** `split` is the share of the colour split by which the layer is moved up and to the right. */
const LAYERS = [
  { color: 'above', alpha: 1, split: 1 },
  { color: 'mid', alpha: 0.55, split: 0.35 },
  { color: 'below', alpha: 1, split: -1 },
  { color: 'core', alpha: 0.9, split: 0 },
] as const

export interface BandSurface {
  band: HTMLCanvasElement
  halo: HTMLCanvasElement
  width: number
  height: number
}

/** CSS blurs each canvas once by this radius, the halo by three times it. A canvas filter would blur every stroke. */
export const bandBlurPx = ({ bandWidth }: BeamConfig) => (3.5 * bandWidth) / 2

function clearedContext(canvas: HTMLCanvasElement, { width, height }: BandSurface): CanvasRenderingContext2D {
  const ratio = Math.min(MAX_PIXEL_RATIO, devicePixelRatio)
  const size = { width: Math.round(width * ratio), height: Math.round(height * ratio) }
  // Setting the size of a canvas clears it and resets its context, even to the same value, so it
  // is done only on a change.
  if (canvas.width !== size.width || canvas.height !== size.height) Object.assign(canvas, size)
  const context = canvas.getContext('2d')!
  // Sets the scale afresh. A call of `scale` would multiply it at each frame in which the size
  // stays the same.
  context.setTransform(ratio, 0, 0, ratio, 0, 0)
  context.clearRect(0, 0, width, height)
  return Object.assign(context, { lineCap: 'round', lineJoin: 'round' })
}

export function paintBeamBand(
  surface: BandSurface,
  config: BeamConfig,
  { level, strength: frameStrength }: BeamLevels,
  points: BandPoint[],
): void {
  const band = clearedContext(surface.band, surface)
  const halo = clearedContext(surface.halo, surface)
  const strength = Math.min(1, 0.6 * config.bandStrength * frameStrength)
  // Comes after both canvases are cleared, so a band that has faded out leaves no old picture
  // behind.
  if (strength < 0.005 || config.bandWidth <= 0) return

  const baseWidth = 14 * config.bandWidth * (1 + 0.35 * level)
  const baseAlpha = (config.theme === 'dark' ? 0.42 : 0.4) * strength
  const colorSplit = config.bandAberration * (0.35 + 0.65 * level)
  // With an aberration and a scale of 1, full level gives offsets of 4 and 16 pixels, silence 1.4
  // and 8.2. The vertical offset keeps its fixed 4 even without aberration.
  const [splitX, splitY] = [4 * colorSplit * config.scale, (4 + 12 * colorSplit) * config.scale]
  // The share of the line over which each end fades in: 1.5% with a tail, 18% without.
  const innerStop = config.bandTail > 0 ? 0.015 : 0.18

  // Needs at least one point. The colour must be a list of channels such as "255, 0, 0", since it
  // is placed inside `rgba()`.
  function stroke(context: CanvasRenderingContext2D, color: string, alpha: number, width: number, split = 0) {
    const gradient = context.createLinearGradient(points[0]![0], 0, points.at(-1)![0], 0)
    for (const stop of [0, innerStop, 1 - innerStop, 1])
      gradient.addColorStop(stop, `rgba(${color}, ${stop === 0 || stop === 1 ? 0 : baseAlpha * alpha})`)
    context.strokeStyle = gradient
    context.lineWidth = Math.max(0.6, baseWidth * width)
    context.beginPath()
    // The first lineTo on an empty path acts as a moveTo. Canvas y grows downwards, so subtracting
    // moves the layer up.
    for (const [x, y] of points) context.lineTo(x + split * splitX, y - split * splitY)
    context.stroke()
  }

  stroke(halo, config.bandColors.core, 0.3, 2.2)
  // The order is the order of painting: the core comes last and lies on top of the colours.
  for (const { color, alpha, split } of LAYERS)
    for (const each of STROKES) stroke(band, config.bandColors[color], alpha * each.alpha, each.width, split)
}
