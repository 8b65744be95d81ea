/** The versions in a Windows program's version resource. At least one is set. */
export interface InstallerVersions {
  productVersion: string | null
  fileVersion: string | null
}

/** Blocks are nested: each has a key, a value and then its children. */
interface Block {
  end: number
  key: string
  isText: boolean
  valueLength: number
  valueAt: number
}

const HEADER_BYTES = 6
const aligned = (at: number) => Math.ceil(at / 4) * 4

/** The UTF-16 text up to its zero or the limit. */
function readText(bytes: Buffer, from: number, limit: number): string {
  let end = from
  while (end + 2 <= limit && bytes.readUInt16LE(end) !== 0) end += 2
  return bytes.toString('utf16le', from, end)
}

function readBlock(bytes: Buffer, at: number, limit: number): Block | null {
  if (limit - at < HEADER_BYTES) return null
  const end = at + bytes.readUInt16LE(at)
  if (end - at < HEADER_BYTES || end > limit) return null
  const key = readText(bytes, at + HEADER_BYTES, end)
  return {
    end,
    key,
    valueLength: bytes.readUInt16LE(at + 2),
    isText: bytes.readUInt16LE(at + 4) === 1,
    valueAt: aligned(at + HEADER_BYTES + (key.length + 1) * 2),
  }
}

function* childrenOf(bytes: Buffer, { valueAt, valueLength, isText, end }: Block): Generator<Block> {
  let at = aligned(valueAt + valueLength * (isText ? 2 : 1))
  while (end - at >= HEADER_BYTES) {
    const length = bytes.readUInt16LE(at)
    if (length < HEADER_BYTES) return
    const child = readBlock(bytes, at, end)
    if (child) yield child
    at = aligned(at + length)
  }
}

function* stringsOf(bytes: Buffer): Generator<[key: string, value: string]> {
  const root = readBlock(bytes, 0, bytes.length)
  if (root?.key !== 'VS_VERSION_INFO') return
  for (const info of childrenOf(bytes, root)) {
    if (info.key !== 'StringFileInfo') continue
    // One table for each language.
    for (const table of childrenOf(bytes, info)) {
      for (const { key, isText, valueLength, valueAt, end } of childrenOf(bytes, table)) {
        if (isText && valueLength > 0 && valueAt < end) yield [key, readText(bytes, valueAt, end)]
      }
    }
  }
}

/** Reads a version resource; null when it names neither version. */
export function parseVersionInfo(bytes: Buffer): InstallerVersions | null {
  const found: InstallerVersions = { productVersion: null, fileVersion: null }
  try {
    for (const [key, value] of stringsOf(bytes)) {
      if (key === 'ProductVersion') found.productVersion ??= value
      else if (key === 'FileVersion') found.fileVersion ??= value
    }
  } catch {
    // A read outside the bytes: the resource is damaged.
    return null
  }
  return found.productVersion === null && found.fileVersion === null ? null : found
}
