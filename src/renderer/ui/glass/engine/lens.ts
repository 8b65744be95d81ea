/** Red, green and blue from 0 to 1. */
export type Rgb = readonly [red: number, green: number, blue: number]

/** A box with round corners, by its centre and half its size. */
export interface Shape {
  x: number
  y: number
  hx: number
  hy: number
  radius: number
}

/** Measured from the corner of a lens's box, in CSS pixels. */
export interface Box {
  left: number
  top: number
  width: number
  height: number
}

/** How a material bends and colours the light. Lengths are CSS pixels. */
export interface Optics {
  /** The width of the curved rim. */
  rim: number
  /** How far the rim moves what is seen through it. */
  refract: number
  /** How far the rim parts the colours, as a share of `refract`. */
  dispersion: number
  /** How far the rim draws what is seen through it towards the middle, as a share of the distance. */
  gather: number
  tint: Rgb
  /** How much of the tint covers what is behind, from 0 to 1. */
  cover: number
  /** The line of light along the edge. */
  edge: Rgb
  edgeAlpha: number
  shadowAlpha: number
  shadowBlur: number
  shadowOffset: number
}

/** A light inside the glass, in the coordinates of its lens. */
export interface Glow {
  x: number
  y: number
  radius: number
  amount: number
  /** How much it lights the surroundings of the glass. */
  halo?: number
}

/** The glass that a view shows in one frame. */
export interface LensModel {
  /** The box of the view's canvas, from the host's padding box. */
  left: number
  top: number
  width: number
  height: number
  /** The glass in that box. */
  body: Shape
  /** More glass, which flows into the body over a distance of `melt`. */
  blob?: Shape | undefined
  melt?: number
  optics: Optics
  /** The frost, in CSS pixels. */
  blur: number
  /** A light of the view's own, in place of that of a press. */
  glow?: Glow | undefined
  /** Moves the light of a press along with glass that changes its shape. */
  carry?(glow: Glow): Glow
  /**
   * The box's corner in the window, of a view that asks for a repaint whenever something behind it changes. Without it
   * that is painted anew in every frame in which the view moves.
   */
  origin?: { left: number; top: number }
  /** Paints the part of what lies behind that the glass shows. (0, 0) is the box's corner. */
  paint(ctx: CanvasRenderingContext2D, part: Box): void
  /** Paints what lies on the glass, such as a label. It is cut to the body. */
  front?(ctx: CanvasRenderingContext2D): void
}

/** How far around its box a lens sees. */
const REACH = 24
/** Parts begin and end at multiples of this, so that they begin on a whole pixel of any screen. */
const GRAIN = 4

/** The part of what lies behind a lens that its glass shows, and the glass that flows into it. */
export function seenThrough(lens: LensModel, near: readonly { shape: Shape; melt: number }[]): Box {
  const { body, blob, melt = 0, optics, blur, width, height } = lens
  const shapes = [body, ...(blob ? [blob] : []), ...near.map(({ shape }) => shape)]
  // Where two shapes flow together, there is glass beside both.
  const bulge = Math.max(melt, ...near.map((each) => each.melt)) / 4
  const reach = optics.refract * (1 + optics.dispersion) + 2 * blur + bulge + 2
  const span = (size: number, ranges: [from: number, to: number][]) => {
    const from = Math.max(Math.min(...ranges.map(([start]) => start)) - reach, -REACH)
    const to = Math.min(Math.max(...ranges.map(([, end]) => end)) + reach, size + REACH)
    const start = Math.floor(from / GRAIN) * GRAIN
    return [start, Math.max(Math.ceil((to - start) / GRAIN), 1) * GRAIN] as const
  }
  const [left, across] = span(
    width,
    shapes.map(({ x, hx }) => [x - hx, x + hx]),
  )
  const [top, down] = span(
    height,
    shapes.map(({ y, hy }) => [y - hy, y + hy]),
  )
  return { left, top, width: across, height: down }
}

export const covers = (a: Box, b: Box) =>
  a.left <= b.left &&
  a.top <= b.top &&
  a.left + a.width >= b.left + b.width &&
  a.top + a.height >= b.top + b.height
