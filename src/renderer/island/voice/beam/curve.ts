/*
 * Computes the band's curve in pixels and derives from it the clip polygons and the region of the
 * warp filter. `beamBandPoints` samples the curve from left to right, and the other two functions
 * take those points together with the size of the same host. Their results go straight to the DOM,
 * as custom properties on an element and as attributes of a filter. The origin is the top left
 * corner, so a smaller y is higher.
 */
import { clamp } from '../../../../shared/util/clamp.ts'
import type { BeamConfig } from './config.ts'
import { beamVar } from './layers.ts'

const SEGMENTS = 40
const HALF_SPAN_PX = 160
const RISE_PX = 46
const WARP_MARGIN_PX = 12
const WARP_STEP = 0.1
const WARP_SIDE_SHARE = 0.05

export type BandPoint = readonly [x: number, y: number]

export interface BeamGeometry {
  cx: number
  w: number
  /** A second width factor, for the band alone. */
  mw: number
  h: number
  lift: number
  /** From 0 to 1: how much the band follows the host's corners. */
  corner: number
}

/**
 * Expects 0 to 1 and is flat at both ends: 0.25 gives about 0.16, and 0.5 gives 0.5.
 */
const smoothstep = (x: number) => x * x * (3 - 2 * x)

/** 1 in the middle and 0 at -1 and 1. */
function bell(u: number, { bandCurve, bandSpread, bandSkew }: BeamConfig): number {
  // A positive skew widens the right side and narrows the left. A spread of 0.55 with a skew of
  // 0.2 gives 0.66 on the right and 0.44 on the left.
  const spread = bandSpread * (1 + Math.sign(u) * bandSkew)
  const height = (at: number) => Math.exp(-((at / spread) ** bandCurve))
  // The raw curve is still above 0 at the ends. Subtracting that rest and dividing by what remains
  // puts the ends at exactly 0 and keeps the middle at 1.
  return (height(Math.abs(u)) - height(1)) / (1 - height(1))
}

/** How far a rounded corner lifts the bottom edge at `x`. */
function cornerBend(x: number, width: number, radius: number): number {
  // How far `x` reaches into the nearer corner. With a radius of 18, x = 0 gives a lift of 18, x =
  // 9 about 2.4, and x = 18 none. Points outside the host count as its edge.
  const inside = clamp(radius - Math.min(x, width - x), 0, radius)
  return radius - Math.sqrt(radius ** 2 - inside ** 2)
}

export function beamBandPoints(
  config: BeamConfig,
  { cx, w, mw, h, lift, corner }: BeamGeometry,
  width: number,
  height: number,
): BandPoint[] {
  const { bandTailOverflow: overflow, bandTailPosition: tailStart } = config
  const centre = width / 2 + cx * w
  const halfSpan = HALF_SPAN_PX * config.rangeWidth * w * mw
  const rise = Math.min(
    height * 0.82 * Math.min(1, config.scale),
    (RISE_PX * config.rangeHeight * h + lift) * config.bandPosition,
  )
  // The tail fades out as `corner` grows and is gone from 0.25 on.
  const tailWeight = config.bandTail * (1 - smoothstep(Math.min(1, corner * 4)))
  const [from, to] =
    tailWeight > 0.001 ? [-overflow, width + overflow] : [centre - halfSpan, centre + halfSpan]
  const radius = Math.min(config.radius, width / 2, height / 2)

  return Array.from({ length: SEGMENTS + 1 }, (_, index) => {
    const x = from + ((to - from) * index) / SEGMENTS
    const u = clamp((x - centre) / Math.max(1, halfSpan), -1, 1)
    // 0 at the centre and 1 at the overflow beyond the edge on this side, so both tails of an
    // off-centre band end at full strength.
    const toEdge = Math.abs(x - centre) / ((x < centre ? centre : width - centre) + overflow)
    const tail = tailWeight * clamp((toEdge - tailStart) / (1 - tailStart), 0, 1) ** config.bandTailCurve
    const bend = corner * cornerBend(x, width, radius)
    return [x, height - config.bandOffset - rise * (bell(u, config) + tail) - bend]
  })
}

/** Writes the polygons below and above the band, at full and at half scale. */
export function setBeamClipPaths(
  element: HTMLElement,
  id: string,
  points: BandPoint[],
  width: number,
  height: number,
): void {
  const [bottomLeft, bottomRight]: [BandPoint, BandPoint] = [
    [0, height],
    [width, height],
  ]
  const below = [bottomLeft, ...points, bottomRight]
  // The reversed list runs back from the bottom right to the bottom left, so the outline does not
  // cross itself.
  const above: BandPoint[] = [[0, 0], [width, 0], ...below.toReversed()]
  for (const [name, corners] of Object.entries({ below, above })) {
    for (const [suffix, scale] of Object.entries({ '': 1, '-z': 0.5 })) {
      const path = corners.map((corner) => corner.map((value) => `${(value * scale).toFixed(1)}px`).join(' '))
      element.style.setProperty(beamVar(`clip-${name}${suffix}`, id), `polygon(${path.join(', ')})`)
    }
  }
}

/** The region's top moves in steps, because every change of the region makes the browser rebuild the filter. */
export function fitBeamWarpFilter(filter: Element, points: BandPoint[], height: number): void {
  const bandTop = Math.min(height, ...points.map(([, y]) => y))
  // Rounds down to a tenth, so the region never starts below the margin unless the cap of 0.9
  // applies. At a height of 100, a band top of 57 gives 0.45 and then 0.4.
  const top = clamp(Math.floor((bandTop - WARP_MARGIN_PX) / height / WARP_STEP) * WARP_STEP, 0, 0.9)
  const y = `${(top * 100).toFixed(0)}%`
  if (filter.getAttribute('y') === y) return
  const bottom = 1 + Math.max(0.1, WARP_MARGIN_PX / height)
  filter.setAttribute('x', `${-WARP_SIDE_SHARE * 100}%`)
  filter.setAttribute('width', `${Math.round((1 + 2 * WARP_SIDE_SHARE) * 100)}%`)
  filter.setAttribute('y', y)
  filter.setAttribute('height', `${((bottom - top) * 100).toFixed(1)}%`)
}
