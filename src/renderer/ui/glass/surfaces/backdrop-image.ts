/** A picture of what lies behind the page, in the page's pixels. */
export interface BackdropImage {
  image: CanvasImageSource
  x: number
  y: number
  width: number
  height: number
}
