/** In screen points, from the top left of the primary display. */
export interface Frame {
  x: number
  y: number
  w: number
  h: number
}
