/*
 * Finds out the format and size of an image from its first bytes. Each reader checks its own
 * signature and returns nothing for other formats, so they can be tried in turn until one gives a
 * usable size. The input is viewed, not copied or decoded.
 */
import { jpegSize } from '../../../../shared/desktop/jpeg-size.ts'
import type { Size } from './size.ts'

export const MIN_IMAGE_BYTES = 12

export interface ImageFacts extends Size {
  mime: 'image/png' | 'image/webp' | 'image/jpeg' | 'image/x-portable-pixmap'
}

const tagAt = (bytes: Buffer, offset: number) => bytes.toString('latin1', offset, offset + 4)

function pngSize(bytes: Buffer): Size | undefined {
  // The height ends at byte 24, so shorter input would make the reads below throw.
  if (bytes.length < 24 || tagAt(bytes, 0) !== '\x89PNG') return undefined
  return { width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20) }
}

function webpSize(bytes: Buffer): Size | undefined {
  if (bytes.length < 30 || tagAt(bytes, 0) !== 'RIFF' || tagAt(bytes, 8) !== 'WEBP') return undefined
  const chunk = tagAt(bytes, 12)
  if (chunk === 'VP8 ')
    return { width: bytes.readUInt16LE(26) & 0x3fff, height: bytes.readUInt16LE(28) & 0x3fff }
  if (chunk === 'VP8X') return { width: bytes.readUIntLE(24, 3) + 1, height: bytes.readUIntLE(27, 3) + 1 }
  if (chunk !== 'VP8L' || bytes[20] !== 0x2f) return undefined
  // Width and height are stored less one, in 14 bits each. For 300 by 200 the low bits hold 299
  // and the next ones 199.
  const bits = bytes.readUInt32LE(21)
  return { width: (bits & 0x3fff) + 1, height: ((bits >>> 14) & 0x3fff) + 1 }
}

export function ppmHeader(bytes: Buffer): (Size & { length: number }) | undefined {
  // Exactly one whitespace character is taken after the last number, because the next byte is
  // already a pixel. "P6\n4 2\n255\n" gives a length of 11.
  const header = /^P6[\n\r ]\s*(\d+)\s+(\d+)\s+\d+\s/.exec(bytes.toString('latin1', 0, 128))
  return header
    ? { width: Number(header[1]), height: Number(header[2]), length: header[0].length }
    : undefined
}

const READERS = [
  ['image/png', pngSize],
  ['image/webp', webpSize],
  ['image/jpeg', jpegSize],
  ['image/x-portable-pixmap', ppmHeader],
] as const

/** Reads the format and the size from the header, without decoding. */
export function inspectImageDimensions(image: Uint8Array): ImageFacts | null {
  if (image.length < MIN_IMAGE_BYTES) return null
  const bytes = Buffer.from(image.buffer, image.byteOffset, image.length)
  for (const [mime, read] of READERS) {
    const size = read(bytes)
    // A width or height of zero counts as unread, so callers get sizes of at least one pixel.
    if (size?.width && size.height) return { width: size.width, height: size.height, mime }
  }
  return null
}

/** Accepts a data URL, too. */
export const decodeBase64Image = (text: string): Buffer =>
  Buffer.from(text.startsWith('data:') ? text.slice(text.indexOf(',') + 1) : text, 'base64')
