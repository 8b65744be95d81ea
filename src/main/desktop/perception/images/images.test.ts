/*
 * Checks the image code against sharp as an independent decoder. Generated pixels cover the
 * lossless encoder, header inspection, the fall to JPEG, zoom crops, the byte cap and a failed
 * stitch. Random noise serves where a file must be large, as it hardly compresses.
 */
import { randomBytes } from 'node:crypto'
import sharp from 'sharp'
import { expect, it, vi } from 'vitest'
import { blackBitmap } from './bitmap.ts'
import { cropZoomRegionToWebP, normalizeHandsFrameToWebP } from './hands-frame.ts'
import { inspectImageDimensions } from './inspect.ts'
import { fitJpegBase64 } from './jpeg.ts'
import { stitchImagesSideBySide } from './stitch.ts'
import { encodeRgbaToWebpVp8l } from './webp/encode.ts'

/**
 * Each pixel is one 32-bit word whose lowest byte comes first on a little-endian machine. So
 * 0x123456 made opaque is red 0x56, green 0x34, blue 0x12 and alpha 0xff.
 */
const pixels = (count: number, at: (index: number) => number) =>
  Buffer.from(Uint32Array.from({ length: count }, (_, index) => at(index)).buffer)
/**
 * The OR gives a negative number, which the Uint32Array wraps back to the intended bits.
 */
const opaque = (value: number) => 0xff000000 | value
const noise = (width: number, height: number) =>
  sharp(randomBytes(width * height * 3), { raw: { width, height, channels: 3 } })

/** Green values with Fibonacci counts, which make a Huffman tree deeper than the format allows. */
function skewed(): Buffer {
  const counts = [1, 1]
  // The 21 counts add up to 28,656. The image has 28,800 pixels, so the last 144 take the green
  // value 20.
  while (counts.length < 21) counts.push(counts.at(-1)! + counts.at(-2)!)
  const greens = counts.flatMap((count, green) => Array<number>(count).fill(green))
  return pixels(200 * 144, (index) => opaque(((greens[index] ?? 20) << 8) | (index % 251)))
}

it.each([
  ['one pixel', 1, 1, pixels(1, () => opaque(0x123456))],
  ['one colour', 300, 200, pixels(60_000, () => opaque(0x808080))],
  ['one column', 1, 90, pixels(90, (index) => opaque(index >> 3))],
  ['stripes', 97, 60, pixels(97 * 60, (index) => opaque((index % 97) * 3 + (Math.floor(index / 970) << 16)))],
  ['noise with alpha', 260, 260, randomBytes(260 * 260 * 4)],
  ['a very uneven histogram', 200, 144, skewed()],
])(
  'encodes %s as WebP without loss, unless the file would be too large',
  async (_name, width, height, rgba) => {
    const webp = (await encodeRgbaToWebpVp8l(rgba, width, height))!
    expect((await sharp(webp).ensureAlpha().raw().toBuffer()).equals(rgba)).toBe(true)
    // The limit is inclusive: a cap of exactly the file's length passes, and one byte less gives
    // null.
    expect(await encodeRgbaToWebpVp8l(rgba, width, height, webp.length)).toEqual(webp)
    expect(await encodeRgbaToWebpVp8l(rgba, width, height, webp.length - 1)).toBeNull()
  },
)

it.each(['png', 'jpeg', 'webp'] as const)('reads the size of a %s', async (format) => {
  expect(inspectImageDimensions(await noise(70, 30).toFormat(format).toBuffer())).toEqual({
    width: 70,
    height: 30,
    mime: `image/${format}`,
  })
})

it('falls back to JPEG for a frame that is too large without loss, and reports what is no image', async () => {
  const png = (await noise(600, 300).png().toBuffer()).toString('base64')
  // The limit of 1 is raised to 4096 bytes. Noise at 300 by 150 exceeds that at each higher
  // quality, so the ladder ends at 40.
  expect(await normalizeHandsFrameToWebP(png, { maxLongEdge: 300, maxBytes: 1 })).toMatchObject({
    mime: 'image/jpeg',
    width: 300,
    height: 150,
    quality: 40,
  })
  // The text has 21 bytes, enough to pass the minimum length, so it is refused for its format and
  // not its size.
  expect(await normalizeHandsFrameToWebP(btoa('this is not a picture'))).toEqual({
    ok: false,
    reason: 'unrecognized_image',
  })
})

it('crops a zoom region given in global points from raw BGRA pixels', async () => {
  // In BGRA order the left half is black and the right half red, so a crop that is off by a column
  // or swaps the channels changes the means.
  const bgra = pixels(40 * 20, (index) => opaque(index % 40 < 20 ? 0 : 0xff0000)).toString('base64')
  const options = {
    rawFormat: 'bgra',
    width: 40,
    height: 20,
    displayBounds: { x: 100, y: 0, width: 20, height: 10 },
  }
  // The corners are reversed, and 500 lies beyond the display's right edge at 120. At two pixels
  // to a point, x covers pixels 20 to 39 and y the first 8 rows.
  const crop = await cropZoomRegionToWebP(bgra, { x1: 500, y1: 4, x2: 110, y2: 0 }, options)
  expect(crop).toMatchObject({ via: 'vp8l', width: 20, height: 8 })
  expect(crop.ok && (await sharp(crop.buffer).stats()).channels.map(({ mean }) => mean)).toEqual([255, 0, 0])
})

it('re-encodes a JPEG only when it is over the cap', async () => {
  const jpeg = (await noise(200, 200).jpeg({ quality: 95 }).toBuffer()).toString('base64')
  expect(await fitJpegBase64(jpeg, 1e6)).toBe(jpeg)
  // Four base64 characters hold three bytes, so the factor turns the text's length into bytes.
  expect((await fitJpegBase64(jpeg, 20_000)).length * 0.75).toBeLessThanOrEqual(20_000)
})

it('returns null when stitching fails', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const image = blackBitmap({ width: 4, height: 4 })
  // The second bitmap claims 4 by 4 pixels, which need 64 bytes, but holds only 4.
  expect(await stitchImagesSideBySide([image, { ...image, data: Buffer.alloc(4) }])).toBeNull()
})
