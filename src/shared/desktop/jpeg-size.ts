/** Undefined when the bytes are no JPEG. */
export function jpegSize(bytes: Uint8Array): { width: number; height: number } | undefined {
  const { buffer, byteOffset, byteLength } = bytes
  const view = new DataView(buffer, byteOffset, byteLength)
  if (byteLength < 2 || view.getUint16(0) !== 0xffd8) return undefined
  for (let at = 2; at + 10 <= byteLength && view.getUint8(at) === 0xff; ) {
    const marker = view.getUint8(at + 1)
    if (marker >= 0xc0 && marker <= 0xc3)
      return { width: view.getUint16(at + 7), height: view.getUint16(at + 5) }
    const length = view.getUint16(at + 2)
    if (marker === 0xd9 || marker === 0xda || length < 2) break
    at += 2 + length
  }
  return undefined
}
