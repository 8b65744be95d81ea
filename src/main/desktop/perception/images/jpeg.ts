import { type ImageSource, openImage } from './bitmap.ts'
import { decodeBase64Image } from './inspect.ts'

const MIN_JPEG_QUALITY = 32
const QUALITY_STEP = 12

export const encodeJpeg = async (image: ImageSource, quality: number): Promise<Buffer> =>
  (await openImage(image)).jpeg({ quality }).toBuffer()

export const jpegDataUrl = (base64: string): string => `data:image/jpeg;base64,${base64}`

/** Lowers the quality until the bytes fit. Returns the last encoding, also when it is still too large. */
export async function encodeWithinBudget(
  encode: (quality: number) => Promise<Buffer>,
  startQuality: number,
  maxBytes = 0,
): Promise<{ bytes: Buffer; quality: number }> {
  let quality = startQuality
  let bytes = await encode(quality)
  while (maxBytes > 0 && bytes.length > maxBytes && quality > MIN_JPEG_QUALITY) {
    quality = Math.max(MIN_JPEG_QUALITY, quality - QUALITY_STEP)
    bytes = await encode(quality)
  }
  return { bytes, quality }
}

/** Returns the input itself when it fits or can't be decoded. */
export async function fitJpegBase64(base64: string, maxBytes = 0, startQuality = 70): Promise<string> {
  if (!maxBytes || base64.length * 0.75 <= maxBytes) return base64
  const image = decodeBase64Image(base64)
  return encodeWithinBudget(
    (quality) => encodeJpeg(image, quality),
    startQuality - QUALITY_STEP,
    maxBytes,
  ).then(
    ({ bytes }) => bytes.toString('base64'),
    () => base64,
  )
}
