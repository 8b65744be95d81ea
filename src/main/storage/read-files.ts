import type { Dirent } from 'node:fs'
import { open, readdir, stat } from 'node:fs/promises'

/** A smaller file can be stored inside its directory record, and then has no blocks either. */
const INLINE_BYTES_MAX = 700

/**
 * Up to `limit` bytes of a file as text, or null. A file that is only in a cloud store is not read, because
 * reading would download it.
 */
export async function readText(path: string, limit = 512_000, position = 0): Promise<string | null> {
  try {
    const status = await stat(path)
    if (!status.isFile() || (status.blocks === 0 && status.size > INLINE_BYTES_MAX)) return null
    const file = await open(path)
    try {
      const length = Math.min(limit, status.size)
      const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, position)
      return buffer.toString('utf8', 0, bytesRead)
    } finally {
      await file.close()
    }
  } catch {
    return null
  }
}

export const statusOf = (path: string) => stat(path).catch(() => null)

export const isDir = async (path: string): Promise<boolean> => !!(await statusOf(path))?.isDirectory()

/** 0 when it is unknown. */
export const modifiedAt = async (path: string): Promise<number> => (await statusOf(path))?.mtimeMs ?? 0

export const entriesOf = (folder: string): Promise<Dirent[]> =>
  readdir(folder, { withFileTypes: true }).catch(() => [])

/** The paths that exist, the one modified last first. */
export async function newestFirst(paths: readonly string[]): Promise<{ path: string; at: number }[]> {
  const dated = await Promise.all(paths.map(async (path) => ({ path, at: await modifiedAt(path) })))
  return dated.filter(({ at }) => at > 0).sort((a, b) => b.at - a.at)
}
