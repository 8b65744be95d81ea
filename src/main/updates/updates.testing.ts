import { crc32 } from 'node:zlib'

function fields(...parts: [value: number, bytes: 2 | 4][]): Buffer {
  const bytes = Buffer.alloc(parts.reduce((sum, [, size]) => sum + size, 0))
  let at = 0
  for (const [value, size] of parts) at = bytes.writeUIntLE(value, at, size)
  return bytes
}

/** For tests: an archive of uncompressed files. */
export function zipOf(files: Record<string, string | Buffer>): Buffer {
  const bodies: Buffer[] = []
  const directory: Buffer[] = []
  let offset = 0
  for (const [name, content] of Object.entries(files)) {
    const data = Buffer.from(content)
    const path = Buffer.from(name)
    const entry = Buffer.concat([
      fields([20, 2], [0, 2], [0, 2], [0, 2], [33, 2], [crc32(data), 4], [data.length, 4], [data.length, 4]),
      fields([path.length, 2], [0, 2]),
    ])
    const body = Buffer.concat([fields([0x0403_4b50, 4]), entry, path, data])
    const outside = fields([0, 2], [0, 2], [0, 2], [0, 4], [offset, 4])
    directory.push(fields([0x0201_4b50, 4], [20, 2]), entry, outside, path)
    bodies.push(body)
    offset += body.length
  }
  const count = bodies.length
  const list = Buffer.concat(directory)
  const end = fields(
    [0x0605_4b50, 4],
    [0, 2],
    [0, 2],
    [count, 2],
    [count, 2],
    [list.length, 4],
    [offset, 4],
    [0, 2],
  )
  return Buffer.concat([...bodies, list, end])
}

const plist = (version: string) =>
  `<plist><dict>\n<key>CFBundleShortVersionString</key>\n\t<string>${version}</string></dict></plist>`

/** For tests: a downloaded Mac application of a version. */
export const bundleOf = (version: string) =>
  zipOf({ 'Jarn.app/Contents/MacOS/Jarn': '', 'Jarn.app/Contents/Info.plist': plist(version) })

const padded = (bytes: Buffer) => Buffer.concat([bytes, Buffer.alloc(-bytes.length & 3)])

/** A block of a version resource: its value is a text or, as bytes, something else. */
export function versionBlock(key: string, value: string | Buffer, children: Buffer[] = []): Buffer {
  const isText = typeof value === 'string'
  const data = isText ? Buffer.from(value && `${value}\0`, 'utf16le') : value
  // The block's header is 6 bytes long, so the key is padded to align the value.
  const keyBytes = padded(Buffer.concat([Buffer.alloc(6), Buffer.from(`${key}\0`, 'utf16le')]))
  const block = Buffer.concat([keyBytes, padded(data), ...children.map(padded)])
  const end = children.length > 0 ? block.length : keyBytes.length + data.length
  fields([end, 2], [isText ? data.length / 2 : data.length, 2], [isText ? 1 : 0, 2]).copy(block)
  return block.subarray(0, end)
}

export function versionResource(...tables: Record<string, string>[]): Buffer {
  const strings = tables.map((table) =>
    versionBlock(
      '040904B0',
      '',
      Object.entries(table).map(([key, value]) => versionBlock(key, value)),
    ),
  )
  return versionBlock('VS_VERSION_INFO', Buffer.alloc(52), [
    versionBlock('VarFileInfo', '', [versionBlock('Translation', Buffer.alloc(4))]),
    versionBlock('StringFileInfo', '', strings),
  ])
}

export interface InstallerShape {
  strings?: Record<string, string>
  /** Of a 64-bit program. */
  wide?: boolean
  optionalSize?: number
  sectionCount?: number
  resourcesSize?: number
}

const RESOURCES_ADDRESS = 0x3000

/** For tests: a Windows program with nothing but its version resource. */
export function installerOf(shape: InstallerShape = {}): Buffer {
  const { strings = {}, wide = true, sectionCount = 2 } = shape
  const optionalSize = shape.optionalSize ?? (wide ? 240 : 224)
  const version = versionResource(strings)
  const directory = (id: number, target: number) =>
    Buffer.concat([Buffer.alloc(12), fields([0, 2], [1, 2], [id, 4], [target, 4])])
  const below = 0x8000_0000
  const resources = Buffer.concat([
    directory(16, below + 24),
    directory(1, below + 48),
    directory(1033, 72),
    fields([RESOURCES_ADDRESS + 88, 4], [version.length, 4], [0, 4], [0, 4]),
    version,
  ])

  const dos = Buffer.alloc(64)
  dos.write('MZ')
  dos.writeUInt32LE(64, 60)
  const pe = Buffer.alloc(24)
  pe.write('PE')
  pe.writeUInt16LE(sectionCount, 6)
  pe.writeUInt16LE(optionalSize, 20)
  const optional = Buffer.alloc(Math.max(optionalSize, 136))
  optional.writeUInt16LE(wide ? 0x20b : 0x10b)
  const directories = wide ? 112 : 96
  optional.writeUInt32LE(16, directories - 4)
  optional.writeUInt32LE(RESOURCES_ADDRESS, directories + 16)
  optional.writeUInt32LE(shape.resourcesSize ?? resources.length, directories + 20)
  const headers = Buffer.concat([dos, pe, optional.subarray(0, optionalSize)])
  const dataAt = headers.length + sectionCount * 40
  const section = (address: number, size: number, at: number) =>
    Buffer.concat([Buffer.alloc(12), fields([address, 4], [size, 4], [at, 4]), Buffer.alloc(16)])
  const sections = Array.from({ length: sectionCount }, (_, index) =>
    index === sectionCount - 1
      ? section(RESOURCES_ADDRESS, resources.length, dataAt)
      : section(0x1000, 16, dataAt),
  )
  return Buffer.concat([headers, ...sections, resources])
}
