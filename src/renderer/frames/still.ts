/**
 * Draws an SVG to a canvas, finds the opaque part and cuts it out as a square PNG. The frame is
 * first drawn larger than the still, so that cutting out a part of it loses less detail.
 */
const STILL_EDGE = 192
const MARGIN = 1.12
const OPAQUE_ABOVE = 24

function drawingSurface(width: number, height: number): CanvasRenderingContext2D {
  return Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!
}

/** Returns the square around the opaque pixels, with a margin, or null when there are none. */
function figureSquare({ data, width, height }: ImageData) {
  // The edges start inside out, so the first opaque pixel sets all four of them.
  let [left, top, right, bottom] = [width, height, 0, 0]
  for (let pixel = 0; pixel < width * height; pixel++) {
    // Each pixel takes four bytes, and the fourth is its alpha.
    if (data[pixel * 4 + 3]! <= OPAQUE_ABOVE) continue
    const x = pixel % width
    const y = Math.floor(pixel / width)
    left = Math.min(left, x)
    top = Math.min(top, y)
    // The right and bottom edges lie one past the pixel, so even a figure in column 0 gives a
    // right edge of 1, and 0 can only mean that nothing was found.
    right = Math.max(right, x + 1)
    bottom = Math.max(bottom, y + 1)
  }
  if (right === 0) return null
  return { x: (left + right) / 2, y: (top + bottom) / 2, side: Math.max(right - left, bottom - top) * MARGIN }
}

/** Returns a PNG of the figure alone and its place in the frame, or null when the frame shows nothing. */
export async function takeStill(svg: SVGSVGElement) {
  const { width: frameWidth, height: frameHeight } = svg.getBoundingClientRect()
  if (frameWidth === 0 || frameHeight === 0) return null
  // The shorter side becomes 384 pixels: a frame of 300 by 200 is scaled by 1.92 to 576 by 384.
  const pixels = (2 * STILL_EDGE) / Math.min(frameWidth, frameHeight)
  const width = Math.round(frameWidth * pixels)
  const height = Math.round(frameHeight * pixels)

  const copy = svg.cloneNode(true) as SVGSVGElement
  copy.classList.remove('moving')
  copy.setAttribute('width', String(width))
  copy.setAttribute('height', String(height))
  const image = new Image()
  image.src = `data:image/svg+xml,${encodeURIComponent(new XMLSerializer().serializeToString(copy))}`
  // The image must be decoded before drawImage can paint it.
  await image.decode()
  const whole = drawingSurface(width, height)
  whole.drawImage(image, 0, 0)

  const square = figureSquare(whole.getImageData(0, 0, width, height))
  if (!square) return null
  const { x, y, side } = square
  const still = drawingSurface(STILL_EDGE, STILL_EDGE)
  still.drawImage(whole.canvas, x - side / 2, y - side / 2, side, side, 0, 0, STILL_EDGE, STILL_EDGE)
  return {
    url: still.canvas.toDataURL('image/png'),
    box: { cx: x / width, cy: y / height, size: side / Math.max(width, height) },
  }
}
