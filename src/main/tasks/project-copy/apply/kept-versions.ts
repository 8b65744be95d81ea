import {
  chmod,
  lstat,
  mkdir,
  readFile,
  readlink,
  rename,
  rm,
  rmdir,
  symlink,
  writeFile,
} from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { messageOf } from '../../../../shared/util/message-of.ts'

/** A file or link as it is on the disk. Null when there is none. */
export type Version = { bytes: Buffer; mode: number; isLink: boolean } | null

/** A change failed, and some files keep a part of it. */
export class NotPutBackError extends Error {
  override readonly name = 'NotPutBackError'
}

/** The patch that was applied last. */
export const appliedPatchOf = (folder: string): string => join(folder, 'applied.patch')

/** The versions of files by their paths below some folder. */
export type Versions = ReadonlyMap<string, Version>

export const EXECUTABLE = 0o111

export async function readVersion(path: string): Promise<Version> {
  const facts = await lstat(path).catch(() => null)
  if (facts?.isSymbolicLink()) return { bytes: Buffer.from(await readlink(path)), mode: 0, isLink: true }
  return facts?.isFile() ? { bytes: await readFile(path), mode: facts.mode & 0o777, isLink: false } : null
}

export async function readVersions(root: string, paths: Iterable<string>): Promise<Versions> {
  const versions = new Map<string, Version>()
  for (const path of paths) versions.set(path, await readVersion(join(root, path)))
  return versions
}

export const isSameVersion = (a: Version, b: Version): boolean =>
  a && b
    ? a.bytes.equals(b.bytes) && a.isLink === b.isLink && (a.mode & EXECUTABLE) === (b.mode & EXECUTABLE)
    : a === b

export const isSameIn = (a: Versions, b: Versions): boolean =>
  [...a].every(([path, version]) => isSameVersion(version, b.get(path) ?? null))

/** Git keeps no empty folders either. */
async function removeEmptyFolders(root: string, path: string): Promise<void> {
  for (let folder = dirname(path); folder !== '.'; folder = dirname(folder))
    if (
      !(await rmdir(join(root, folder)).then(
        () => true,
        () => false,
      ))
    )
      return
}

export async function writeVersion(path: string, version: Version): Promise<void> {
  const now = await lstat(path).catch(() => null)
  // Some other file of the user's needs the folder.
  if (!version && now?.isDirectory()) return
  // An existing file is written in place, because an editor or a hard link may hold it.
  if (now && (!version || version.isLink || !now.isFile())) await rm(path, { force: true })
  if (!version) return
  await mkdir(dirname(path), { recursive: true })
  if (version.isLink) return symlink(version.bytes.toString(), path)
  await writeFile(path, version.bytes)
  await chmod(path, version.mode)
}

/** A folder is empty before a file takes its name. */
const removalsFirst = (versions: Versions): [path: string, version: Version][] =>
  [...versions].sort(([, a], [, b]) => Number(a !== null) - Number(b !== null))

/** Writes the versions below a folder. After a failure, every file is as it was, except for those that the error names. */
export async function writeAll(root: string, versions: Versions): Promise<void> {
  const earlier = new Map<string, Version>()
  const write = async (path: string, version: Version): Promise<void> => {
    await writeVersion(join(root, path), version)
    if (!version) await removeEmptyFolders(root, path)
  }
  try {
    for (const [path, version] of removalsFirst(versions)) {
      const current = await readVersion(join(root, path))
      if (isSameVersion(current, version)) continue
      earlier.set(path, current)
      await write(path, version)
    }
  } catch (error) {
    const lost: string[] = []
    for (const [path, version] of removalsFirst(earlier))
      await write(path, version).catch(() => void lost.push(path))
    if (lost.length === 0) throw error
    throw new NotPutBackError(`${messageOf(error)}. These files could not be put back: ${lost.join(', ')}.`, {
      cause: error,
    })
  }
}

/**
 * Keeps the project's files from before and after a change in the task's folder. With those of an apply, it can be undone
 * when the user has edited them since and the private copy is gone.
 */
export function keptVersions(folder: string, change: 'apply' | 'undo' = 'apply') {
  const root = join(folder, change === 'apply' ? 'applied-files' : 'undone-files')

  async function write(part: string, versions: Versions): Promise<void> {
    await mkdir(join(root, part), { recursive: true, mode: 0o700 })
    for (const [path, version] of versions) await writeVersion(join(root, part, path), version)
  }

  return {
    clear: () => rm(root, { recursive: true, force: true }),

    /** Called before the project is changed. */
    async keep(before: Versions, after: Versions): Promise<void> {
      await rm(root, { recursive: true, force: true })
      await write('before', before)
      await write('after.part', after)
      await rename(join(root, 'after.part'), join(root, 'after'))
    },

    /** False as long as the change has not touched the project. */
    isComplete: async (): Promise<boolean> => (await lstat(join(root, 'after')).catch(() => null)) !== null,

    async read(path: string): Promise<{ before: Version; after: Version }> {
      return {
        before: await readVersion(join(root, 'before', path)),
        after: await readVersion(join(root, 'after', path)),
      }
    },
  }
}
