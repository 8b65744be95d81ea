const START = Buffer.from('NSString')
/** Between the class name and the length of the text: a mark, one of two, and the type of what follows. */
const HEADERS = [Buffer.from('\x01\x94\x84\x01+', 'latin1'), Buffer.from('\x01\x95\x84\x01+', 'latin1')]

/** Reads the text out of an archived NSAttributedString. Returns "" when there is none. */
export function archivedText(archive: Uint8Array): string {
  const bytes = Buffer.from(archive.buffer, archive.byteOffset, archive.byteLength)
  const found = bytes.indexOf(START)
  if (found < 0) return ''
  const at = found + START.length
  if (!HEADERS.some((header) => bytes.subarray(at, at + header.length).equals(header))) return ''
  const length = at + HEADERS[0]!.length
  const first = bytes[length]
  // A longer text has its length in the two or four bytes that follow.
  if (first === 0x81 && length + 3 <= bytes.length) return textAt(length + 3, bytes.readUInt16LE(length + 1))
  if (first === 0x82 && length + 5 <= bytes.length) return textAt(length + 5, bytes.readUInt32LE(length + 1))
  return first !== undefined && first < 0x80 ? textAt(length + 1, first) : ''

  function textAt(start: number, size: number): string {
    return bytes.subarray(start, start + size).toString()
  }
}
