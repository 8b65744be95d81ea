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

/** Whether a file that begins with these bytes is a PNG, JPEG, GIF, WebP or TIFF. */
export const isPicture = (head: Buffer): boolean =>
  /^(?:\x89PNG|\xff\xd8\xff|GIF8|RIFF.{4}WEBP|II\*\0|MM\0\*)/s.test(head.toString('latin1', 0, 12))

/** Null when the bytes can't be decoded. */
export async function shrunkPicture(bytes: Buffer): Promise<Picture | null> {
  const { default: sharp } = await import('sharp')
  try {
    const { data, info } = await sharp(bytes)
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
