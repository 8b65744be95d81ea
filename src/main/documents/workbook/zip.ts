/*
 * Builds a whole ZIP archive in memory. Each entry yields a local header with its name and body,
 * and a directory record that points back to that header by its offset. The end record then gives
 * the directory's size and position.
 */
import { crc32 } from 'node:zlib'

const VERSION = 20
/** 1 January 1980, so that the same entries always give the same bytes. */
const DOS_DATE = 33

function littleEndian(bytes: 2 | 4, values: number[]): Buffer {
  const buffer = Buffer.alloc(bytes * values.length)
  // Throws for a value that doesn't fit, so 65,536 entries fail instead of wrapping to 0.
  for (const [index, value] of values.entries()) buffer.writeUIntLE(value, index * bytes, bytes)
  return buffer
}
const u16 = (...values: number[]) => littleEndian(2, values)
const u32 = (...values: number[]) => littleEndian(4, values)

/** Packs named texts into a ZIP archive, without compression. */
export function zip(entries: readonly (readonly [name: string, body: string])[]): Buffer {
  const locals: Buffer[] = []
  const centrals: Buffer[] = []
  let offset = 0
  for (const entry of entries) {
    const [name, body] = [Buffer.from(entry[0]), Buffer.from(entry[1])]
    // These 26 bytes are the same in the local header and the directory record.
    const fields = [
      u16(VERSION, 0, 0, 0, DOS_DATE),
      u32(crc32(body), body.length, body.length),
      u16(name.length, 0),
    ]
    const local = Buffer.concat([u32(0x04034b50), ...fields, name, body])
    locals.push(local)
    centrals.push(u32(0x02014b50), u16(VERSION), ...fields, u16(0, 0, 0), u32(0, offset), name)
    offset += local.length
  }
  const directory = Buffer.concat(centrals)
  const end = [
    u32(0x06054b50),
    u16(0, 0, entries.length, entries.length),
    u32(directory.length, offset),
    u16(0),
  ]
  return Buffer.concat([...locals, directory, ...end])
}
