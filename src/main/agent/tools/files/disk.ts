import { createReadStream } from 'node:fs'
import { lstat, readdir, realpath, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'

export const READ_MAX_BYTES = 1024 * 1024

// Each of these returns null for whatever is missing or can't be read.
export const statOf = (path: string) => stat(path).catch(() => null)
export const linkStatOf = (path: string) => lstat(path).catch(() => null)
export const realPathOf = (path: string) => realpath(path).catch(() => null)

export async function entriesOf(folder: string) {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => null)
  if (!entries) return null
  const listed = await Promise.all(
    entries.map(async (entry) => {
      // On Windows, Node lists what OneDrive keeps as links too. Only `lstat` tells its folders from them.
      const isFolder = entry.isSymbolicLink()
        ? ((await linkStatOf(join(folder, entry.name)))?.isDirectory() ?? false)
        : entry.isDirectory()
      return { name: entry.name, isDirectory: () => isFolder }
    }),
  )
  return listed.sort((a, b) => a.name.localeCompare(b.name))
}

/** At most `limit` bytes of a regular file. A named pipe is not opened, because the read could block for ever. */
export async function readBytes(path: string, limit: number, start = 0): Promise<Buffer | null> {
  if (!(await statOf(path))?.isFile()) return null
  return buffer(createReadStream(path, { start, end: start + limit - 1 })).catch(() => null)
}
