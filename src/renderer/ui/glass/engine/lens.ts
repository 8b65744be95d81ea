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
  /** Paints what lies behind. (0, 0) is the box's corner; it also shows `reach` pixels around the box. */
  paint(ctx: CanvasRenderingContext2D, reach: number): void
  /** Paints what lies on the glass, such as a label. It is cut to the body. */
  front?(ctx: CanvasRenderingContext2D): void
}
