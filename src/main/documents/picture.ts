import { inWorker } from './in-worker.ts'

export const LONG_EDGE = 1568
const QUALITY = 75
/** White and dark logos show on it. */
const BEHIND_TRANSPARENT = '#d0d0d0'

/** A picture in the size in which models look at it. */
export interface Picture {
  mediaType: 'image/jpeg'
  data: Buffer
  width: number
  height: number
}

/** The format of an iPhone's photos. */
const isHeic = (head: Buffer): boolean =>
  /^.{4}ftyp(?:hei[cx]|hev[cx]|mif1|msf1)/s.test(head.toString('latin1', 0, 12))

/** Whether a file that begins with these bytes is a PNG, JPEG, GIF, WebP, TIFF or HEIC. */
export const isPicture = (head: Buffer): boolean =>
  isHeic(head) ||
  /^(?:\x89PNG|\xff\xd8\xff|GIF8|RIFF.{4}WEBP|II\*\0|MM\0\*)/s.test(head.toString('latin1', 0, 12))

/** Sharp can't decode HEIC. The pixels are already turned upright. */
async function decodedHeic(bytes: Buffer) {
  const { data, width, height } = await inWorker('iphonePhoto', bytes)
  return { data, raw: { width, height, channels: 4 as const } }
}

/** Null when the bytes can't be decoded. */
export async function shrunkPicture(bytes: Buffer): Promise<Picture | null> {
  const { default: sharp } = await import('sharp')
  try {
    const { data: pixels, raw } = isHeic(bytes) ? await decodedHeic(bytes) : { data: bytes }
    // Some phones write JPEGs with small faults, and a download may have broken off. What is there is shown.
    const { data, info } = await sharp(pixels, { raw, failOn: 'none' })
      .rotate()
      .resize(LONG_EDGE, LONG_EDGE, { fit: 'inside', withoutEnlargement: true })
      .flatten({ background: BEHIND_TRANSPARENT })
      .jpeg({ quality: QUALITY })
      .toBuffer({ resolveWithObject: true })
    return { mediaType: 'image/jpeg', data, width: info.width, height: info.height }
  } catch {
    return null
  }
}
