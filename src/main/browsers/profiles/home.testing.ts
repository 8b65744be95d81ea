import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { onTestFinished } from 'vitest'

/** A mozLz4 file with this LZ4 block. */
export function mozLz4File(size: number, block: Iterable<number>): Buffer {
  const header = Buffer.from('mozLz40\0....')
  header.writeUInt32LE(size, 8)
  return Buffer.concat([header, Buffer.from([...block])])
}

/** The value as JSON in a block of literals only. */
export function compressed(value: unknown): Buffer {
  const text = Buffer.from(JSON.stringify(value).padEnd(15))
  const more = text.length - 15
  return mozLz4File(text.length, [0xf0, ...Array(Math.floor(more / 255)).fill(255), more % 255, ...text])
}

/** A home folder for one test, with these files in "Application Support". */
export function homeWith(files: Record<string, string | Buffer>): string {
  const home = mkdtempSync(join(tmpdir(), 'browser-home-'))
  onTestFinished(() => rmSync(home, { recursive: true }))
  for (const [name, content] of Object.entries(files)) {
    const path = join(home, 'Library', 'Application Support', name)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, content)
  }
  return home
}
