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

type Near = readonly { shape: Shape; melt: number }[]

/** The box of the glass and of what flows into it, grown by `reach` and cut `room` pixels around the lens's box. */
function boxAround(
  { body, blob, melt = 0, width, height }: LensModel,
  near: Near,
  reach: number,
  room: number,
): Box {
  const shapes = [body, ...(blob ? [blob] : []), ...near.map(({ shape }) => shape)]
  // Where two shapes flow together, there is glass beside both.
  const grown = reach + Math.max(melt, ...near.map((each) => each.melt)) / 4
  const from = (edges: number[]) => Math.floor(Math.max(Math.min(...edges) - grown, -room) / GRAIN) * GRAIN
  const until = (edges: number[], size: number) =>
    Math.ceil(Math.min(Math.max(...edges) + grown, size + room) / GRAIN) * GRAIN
  const left = from(shapes.map(({ x, hx }) => x - hx))
  const top = from(shapes.map(({ y, hy }) => y - hy))
  const right = until(
    shapes.map(({ x, hx }) => x + hx),
    width,
  )
  const bottom = until(
    shapes.map(({ y, hy }) => y + hy),
    height,
  )
  return { left, top, width: Math.max(right - left, GRAIN), height: Math.max(bottom - top, GRAIN) }
}

/** The part of what lies behind a lens that its glass shows. */
export const seenThrough = (lens: LensModel, near: Near): Box =>
  boxAround(lens, near, lens.optics.refract * (1 + lens.optics.dispersion) + 2 * lens.blur + 2, REACH)

/** How far the halo of a light can be seen around the glass. */
const HALO_PX = 16

/** The part of a lens's box that isn't empty: the glass with its shadow and its halo. */
export function drawnPart(lens: LensModel, near: Near, halo: number): Box {
  const { shadowAlpha, shadowBlur, shadowOffset } = lens.optics
  const shadow = shadowAlpha > 0 ? 1.7 * shadowBlur + Math.abs(shadowOffset) : 0
  return boxAround(lens, near, Math.max(shadow, halo > 0 ? HALO_PX : 0) + 2, 0)
}

export const covers = (a: Box, b: Box) =>
  a.left <= b.left &&
  a.top <= b.top &&
  a.left + a.width >= b.left + b.width &&
  a.top + a.height >= b.top + b.height
