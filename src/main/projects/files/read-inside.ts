import { constants } from 'node:fs'
import { open, realpath } from 'node:fs/promises'
import { isAbsolute, relative, sep } from 'node:path'

/** Opening a named pipe would block, and the file may have become a link since its path was resolved. */
const FLAGS = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0) | (constants.O_NOFOLLOW ?? 0)
/** A smaller file can be stored inside its directory record, and then has no blocks either. */
const INLINE_BYTES_MAX = 700

/** Whether the real path lies below the real root. */
export function isBelow(root: string, path: string): boolean {
  const way = relative(root, path)
  return way !== '' && way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}

/**
 * The bytes of a regular file that lies below the root even when links are followed. Null for any other path, for a
 * file above `maxBytes`, and for one that only a cloud store holds.
 */
export async function readInside(root: string, path: string, maxBytes: number): Promise<Buffer | null> {
  try {
    const [realRoot, real] = await Promise.all([realpath(root), realpath(path)])
    if (!isBelow(realRoot, real)) return null
    const file = await open(real, FLAGS)
    try {
      const stats = await file.stat()
      const isElsewhere = stats.blocks === 0 && stats.size > INLINE_BYTES_MAX
      if (!stats.isFile() || stats.size > maxBytes || isElsewhere) return null
      const { buffer, bytesRead } = await file.read(Buffer.alloc(maxBytes + 1), 0, maxBytes + 1, 0)
      return bytesRead > maxBytes ? null : buffer.subarray(0, bytesRead)
    } finally {
      await file.close()
    }
  } catch {
    return null
  }
}
