import type { Rectangle } from '../../../../platform/screen.ts'
import type { Frame } from '../../../../shared/desktop/frame.ts'
import type { Size } from './size.ts'

/** RGBA pixels, row after row. */
export interface Bitmap extends Size {
  data: Buffer
}

/** A bitmap, or the bytes of a PNG, JPEG or WebP file. */
export type ImageSource = Bitmap | Uint8Array

/** sharp is loaded when it is needed, to keep it out of start-up. It works off the main thread. */
export const loadSharp = async () => (await import('sharp')).default

/**
 * Ignores the colour profile. Converting from that of a screenshot takes several times as long as all the rest, and
 * changes only the shades.
 */
export async function openImage(source: ImageSource) {
  const sharp = await loadSharp()
  if (source instanceof Uint8Array) return sharp(source, { ignoreIcc: true })
  return sharp(source.data, { raw: { width: source.width, height: source.height, channels: 4 } })
}

/** Decodes, crops and resizes, in that order. Rejects when the source is not an image. */
export async function toBitmap(source: ImageSource, size: Size, crop?: Rectangle | null): Promise<Bitmap> {
  const image = await openImage(source)
  if (crop) image.extract({ left: crop.x, top: crop.y, width: crop.width, height: crop.height })
  const { width, height } = size
  const data = await image
    .resize(width, height, { fit: 'fill' })
    .toColourspace('srgb')
    .ensureAlpha()
    .raw()
    .toBuffer()
  return { data, width, height }
}

/** Converts between RGBA and BGRA, into a new buffer. */
export function swapRedAndBlue(pixels: Uint8Array): Buffer {
  const swapped = Buffer.from(pixels)
  for (let at = 0; at < swapped.length; at += 4) {
    swapped[at] = pixels[at + 2]!
    swapped[at + 2] = pixels[at]!
  }
  return swapped
}

/** One level for each pixel. */
export const greyOf = ({ data }: Bitmap): Uint8Array =>
  Uint8Array.from({ length: data.length / 4 }, (_, at) =>
    Math.round((data[4 * at]! + 2 * data[4 * at + 1]! + data[4 * at + 2]!) / 4),
  )

const OPAQUE_BLACK = Uint8Array.of(0, 0, 0, 255)

export const blackBitmap = ({ width, height }: Size): Bitmap => ({
  data: Buffer.alloc(width * height * 4, OPAQUE_BLACK),
  width,
  height,
})

/** Paints the rectangles black, rounded outwards to whole pixels. */
export function blackoutBitmap({ data, width, height }: Bitmap, rects: readonly Frame[]): void {
  for (const { x, y, w, h } of rects) {
    const [left, right] = [Math.max(0, Math.floor(x)), Math.min(width, Math.ceil(x + w))]
    const bottom = right > left ? Math.min(height, Math.ceil(y + h)) : 0
    for (let row = Math.max(0, Math.floor(y)); row < bottom; row++)
      data.fill(OPAQUE_BLACK, (row * width + left) * 4, (row * width + right) * 4)
  }
}
