import { crc32, deflateSync } from 'node:zlib'

function chunk(type: string, content: Uint8Array): Buffer {
  const named = Buffer.concat([Buffer.from(type), content])
  const [length, check] = [Buffer.alloc(4), Buffer.alloc(4)]
  length.writeUInt32BE(content.length)
  check.writeUInt32BE(crc32(named))
  return Buffer.concat([length, named, check])
}

/** Encodes pixels in the order blue, green, red, alpha. */
export function encodePng(data: Uint8Array, { width, height }: { width: number; height: number }): Buffer {
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width)
  header.writeUInt32BE(height, 4)
  // 8 bits for each of red, green, blue and alpha.
  header.set([8, 6], 8)
  // Each row begins with the number of its filter, 0 for none.
  const rows = Buffer.alloc(height * (1 + 4 * width))
  for (let y = 0, from = 0, to = 0; y < height; y++) {
    to++
    for (let x = 0; x < width; x++, from += 4, to += 4)
      rows.set([data[from + 2]!, data[from + 1]!, data[from]!, data[from + 3]!], to)
  }
  const signature = Buffer.from('89504e470d0a1a0a', 'hex')
  const content = deflateSync(rows, { level: 1 })
  return Buffer.concat([
    signature,
    chunk('IHDR', header),
    chunk('IDAT', content),
    chunk('IEND', Buffer.alloc(0)),
  ])
}
