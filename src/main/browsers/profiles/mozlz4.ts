const MAGIC = Buffer.from('mozLz40\0')
const HEADER_BYTES = 12
const MIN_MATCH = 4

/** Decodes one LZ4 block. Returns null unless it is well formed and holds exactly `size` bytes. */
function lz4Block(source: Buffer, size: number): Buffer | null {
  const output = Buffer.allocUnsafe(size)
  let [read, written] = [0, 0]

  function lengthFrom(nibble: number): number {
    let length = nibble
    for (let byte = nibble === 15 ? 255 : 0; byte === 255 && read < source.length; length += byte)
      byte = source[read++]!
    return length
  }

  while (read < source.length) {
    const token = source[read++]!
    const literals = lengthFrom(token >> 4)
    if (read + literals > source.length || written + literals > size) return null
    written += source.copy(output, written, read, read + literals)
    read += literals
    if (read === source.length) break
    if (read + 2 > source.length) return null
    const offset = source.readUInt16LE(read)
    read += 2
    const end = written + lengthFrom(token & 15) + MIN_MATCH
    if (offset === 0 || offset > written || end > size) return null
    // Byte by byte, because a match may overlap its own output.
    for (; written < end; written++) output[written] = output[written - offset]!
  }
  return written === size ? output : null
}

/** The text of one of Firefox's compressed files; null when it is damaged or would exceed `maxBytes`. */
export function decodeMozLz4(file: Buffer, maxBytes: number): string | null {
  if (file.length < HEADER_BYTES || !MAGIC.equals(file.subarray(0, MAGIC.length))) return null
  const size = file.readUInt32LE(MAGIC.length)
  return size > maxBytes ? null : (lz4Block(file.subarray(HEADER_BYTES), size)?.toString() ?? null)
}
