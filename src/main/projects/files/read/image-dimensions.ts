const PNG_MARK = 0x89504e47
/** These markers in the range of the frame headers have other meanings. */
const NOT_FRAMES = [0xc4, 0xc8, 0xcc]

/** The pixel size of a PNG or JPEG image, read from its first bytes. */
export function imageDimensions(head: Buffer): { width: number; height: number } | undefined {
  if (head.length >= 24 && head.readUInt32BE(0) === PNG_MARK)
    return { width: head.readUInt32BE(16), height: head.readUInt32BE(20) }
  if (head.length <= 4 || head.readUInt16BE(0) !== 0xffd8) return undefined
  for (let at = 2; at + 10 <= head.length; ) {
    if (head[at] !== 0xff) {
      at++
      continue
    }
    const marker = head[at + 1]!
    // Bytes of 0xff may fill the space before a marker.
    if (marker === 0xff) at++
    else if (marker >= 0xc0 && marker <= 0xcf && !NOT_FRAMES.includes(marker))
      return { width: head.readUInt16BE(at + 7), height: head.readUInt16BE(at + 5) }
    else at += 2 + head.readUInt16BE(at + 2)
  }
  return undefined
}
