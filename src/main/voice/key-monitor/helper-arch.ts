import { closeSync, openSync, readSync } from 'node:fs'

const HEADER_BYTES = 1024
const MAX_ARCHITECTURES = 16
/** The size of one architecture's entry in a universal file, by the file's first word. */
const UNIVERSAL_ENTRY_BYTES: Record<number, number> = { 3405691582: 20, 3405691583: 32 }
const SINGLE_MAGIC = [0xfeedfacf, 0xfeedface]
const CPU_NAMES: Record<number, string> = { 7: 'i386', 12: 'arm', 16777223: 'x86_64', 16777228: 'arm64' }

function cpuTypes(header: Buffer): number[] {
  if (header.length < 8) return []
  if (SINGLE_MAGIC.includes(header.readUInt32LE(0))) return [header.readUInt32LE(4)]
  const entryBytes = UNIVERSAL_ENTRY_BYTES[header.readUInt32BE(0)]
  if (!entryBytes) return []
  const length = Math.min(header.readUInt32BE(4), MAX_ARCHITECTURES)
  return Array.from({ length }, (_, index) => 8 + index * entryBytes)
    .filter((offset) => offset + 4 <= header.length)
    .map((offset) => header.readUInt32BE(offset))
}

/** The CPU architectures of a Mach-O executable, such as "x86_64+arm64", or "unknown". */
export function helperArch(path: string): string {
  const header = Buffer.alloc(HEADER_BYTES)
  let file: number | undefined
  try {
    file = openSync(path, 'r')
    const types = cpuTypes(header.subarray(0, readSync(file, header)))
    return types.map((type) => CPU_NAMES[type] ?? `cpu${type}`).join('+') || 'unknown'
  } catch {
    return 'unknown'
  } finally {
    if (file !== undefined) closeSync(file)
  }
}
