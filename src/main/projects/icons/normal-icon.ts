import { loadSharp } from '../../desktop/perception/images/bitmap.ts'
import { imageDimensions } from '../files/read/image-dimensions.ts'

export const IMAGE_MAX_BYTES = 512_000
const OUTPUT_MAX_BYTES = 64_000
const SIDE = 64
const SIDE_MAX = 4096
const ENTRIES_MAX = 64
const ENTRY_BYTES = 16
const PNG_MARK = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])
const ICON_FILE = 0x10000

/** The first PNG in an icon file; any other image as it is. */
function imageIn(bytes: Buffer): Buffer {
  if (bytes.length < 6 || bytes.readUInt32LE(0) !== ICON_FILE) return bytes
  const count = Math.min(bytes.readUInt16LE(4), ENTRIES_MAX)
  const directoryEnd = 6 + count * ENTRY_BYTES
  for (let entry = 6; entry < directoryEnd && entry + ENTRY_BYTES <= bytes.length; entry += ENTRY_BYTES) {
    const [length, start] = [bytes.readUInt32LE(entry + 8), bytes.readUInt32LE(entry + 12)]
    const image = bytes.subarray(start, start + length)
    if (start >= directoryEnd && image.length === length && image.subarray(0, 8).equals(PNG_MARK))
      return image
  }
  return Buffer.alloc(0)
}

/** The image as a small PNG in a data URL. Null when it is no PNG, JPEG or icon file, or not roughly square. */
export async function normalizeProjectIcon(bytes: Buffer): Promise<string | null> {
  if (bytes.length === 0 || bytes.length > IMAGE_MAX_BYTES) return null
  const image = imageIn(bytes)
  const { width = 0, height = 0 } = imageDimensions(image) ?? {}
  const [longer, shorter] = [Math.max(width, height), Math.min(width, height)]
  if (shorter === 0 || longer > SIDE_MAX || longer > shorter * 2) return null
  try {
    const sharp = await loadSharp()
    const png = await sharp(image).resize(SIDE, SIDE, { fit: 'inside' }).png().toBuffer()
    return png.length > OUTPUT_MAX_BYTES ? null : `data:image/png;base64,${png.toString('base64')}`
  } catch {
    return null
  }
}
