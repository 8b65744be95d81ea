import { statSync, watch } from 'node:fs'
import { lstat, readdir } from 'node:fs/promises'
import { extname, isAbsolute, join, relative, resolve, sep } from 'node:path'
import type { KnownFolders } from '../../../../platform/operating-system.ts'
import type { FolderTrigger } from '../../../../shared/daily/job-wording.ts'
import { expandHome } from '../../../../shared/util/expand-home.ts'

/** A plain file in a job's folder. */
export interface FolderEntry {
  name: string
  size: number
  mtimeMs: number
}

const KNOWN_FOLDERS = ['Downloads', 'Desktop', 'Documents', 'Pictures', 'Movies', 'Music']
/** Names that browsers and other programs give to a file until it is complete, and files of the system. */
const PARTIAL_FILE =
  /^\.|^~\$|\.(?:crdownload|part|partial|download|tmp|temp|opdownload|aria2|!ut|icloud)$|^Unconfirmed \d+|^(?:Thumbs\.db|desktop\.ini)$/i

const isFolder = (path: string): boolean => {
  try {
    return statSync(path).isDirectory()
  } catch {
    return false
  }
}

/** Returns the folder that the user named: a known one, a path below the home folder or an absolute one. */
export function resolveFolder(
  named: string,
  homeFolder: string,
  knownFolders: KnownFolders = {},
): string | null {
  const name = named.trim()
  if (!name) return null
  const expanded = expandHome(name, homeFolder)
  const plain = name.replace(/\s+folder$/i, '')
  const known = KNOWN_FOLDERS.find((folder) => folder.toLowerCase() === plain.toLowerCase())
  const found = resolve(homeFolder, isAbsolute(expanded) ? expanded : (known ?? plain))
  const [top = '', ...rest] = relative(homeFolder, found).split(sep)
  const moved = Object.entries(knownFolders)
    .filter(([folder]) => folder === top.toLowerCase())
    .map(([, path]) => join(path, ...rest))
  return [...moved, found].find(isFolder) ?? null
}

/** Rejects when the folder cannot be read. A file that is gone by now is left out. */
export async function listFiles(folder: string): Promise<FolderEntry[]> {
  const names = await readdir(folder)
  const files = await Promise.all(
    names.map(async (name) => {
      // On Windows, the entries of `readdir` call each file of OneDrive a link.
      const stats = await lstat(join(folder, name)).catch(() => null)
      return stats?.isFile() ? { name, size: stats.size, mtimeMs: stats.mtimeMs } : null
    }),
  )
  return files.filter((file) => file !== null)
}

/** A file that changes its size counts as a new one. */
export const fileKey = ({ name, size }: Pick<FolderEntry, 'name' | 'size'>): string => `${size} ${name}`

export const isKeyOf = (key: string, name: string): boolean => key.slice(key.indexOf(' ') + 1) === name

export function isWanted({ extensions = [] }: FolderTrigger, { name, size }: FolderEntry): boolean {
  // Some browsers reserve the name of a download with an empty file.
  if (size === 0 || PARTIAL_FILE.test(name)) return false
  return extensions.length === 0 || extensions.includes(extname(name).slice(1).toLowerCase())
}

/** Calls back after each change of the folder's contents. Returns a function that ends the watch. */
export function watchFolder(folder: string, onChange: () => void): () => void {
  const watcher = watch(folder, { persistent: false }, onChange)
  const stop = () => watcher.close()
  watcher.on('error', stop)
  return stop
}
