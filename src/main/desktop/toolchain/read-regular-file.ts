import { closeSync, constants, fstatSync, lstatSync, openSync, readSync } from 'node:fs'

/** Windows has no such flag, and no named pipes among its files. */
const NONBLOCKING_READ = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0)
const MAX_BYTES = 512_000

/** The start of a small text file. Undefined for a missing file, a link, a named pipe and anything else that is no file. */
export function readRegularFileSync(path: string, maxBytes = MAX_BYTES): string | undefined {
  let handle: number | undefined
  try {
    if (!lstatSync(path).isFile()) return undefined
    handle = openSync(path, NONBLOCKING_READ)
    const stats = fstatSync(handle)
    if (!stats.isFile()) return undefined
    const bytes = Buffer.alloc(Math.min(maxBytes, stats.size))
    return bytes.toString('utf8', 0, readSync(handle, bytes, 0, bytes.length, 0))
  } catch {
    return undefined
  } finally {
    if (handle !== undefined) closeSync(handle)
  }
}
