import { chmod, lstat, mkdir, readFile, readlink, rm, rmdir, symlink, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'

/** A file or link as it is on the disk. Null when there is none. */
export type Version = { bytes: Buffer; mode: number; isLink: boolean } | null

const EXECUTABLE = 0o111

export async function readVersion(path: string): Promise<Version> {
  const facts = await lstat(path).catch(() => null)
  if (facts?.isSymbolicLink()) return { bytes: Buffer.from(await readlink(path)), mode: 0, isLink: true }
  return facts?.isFile() ? { bytes: await readFile(path), mode: facts.mode & 0o777, isLink: false } : null
}

export const isSameVersion = (a: Version, b: Version): boolean =>
  a && b
    ? a.bytes.equals(b.bytes) && a.isLink === b.isLink && (a.mode & EXECUTABLE) === (b.mode & EXECUTABLE)
    : a === b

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
  // An existing file is written in place, because an editor or a hard link may hold it.
  if (now && (!version || version.isLink || !now.isFile())) await rm(path, { force: true })
  if (!version) return
  await mkdir(dirname(path), { recursive: true })
  if (version.isLink) return symlink(version.bytes.toString(), path)
  await writeFile(path, version.bytes)
  await chmod(path, version.mode)
}

/** A folder is empty before a file takes its name. */
const removalsFirst = (versions: ReadonlyMap<string, Version>): [path: string, version: Version][] =>
  [...versions].sort(([, a], [, b]) => Number(a !== null) - Number(b !== null))

/** Writes the versions below a folder, or leaves every file as it was. */
export async function writeAll(root: string, versions: ReadonlyMap<string, Version>): Promise<void> {
  const earlier = new Map<string, Version>()
  try {
    for (const [path, version] of removalsFirst(versions)) {
      const current = await readVersion(join(root, path))
      if (isSameVersion(current, version)) continue
      earlier.set(path, current)
      await writeVersion(join(root, path), version)
      if (!version) await removeEmptyFolders(root, path)
    }
  } catch (error) {
    for (const [path, version] of removalsFirst(earlier)) {
      await writeVersion(join(root, path), version)
      if (!version) await removeEmptyFolders(root, path)
    }
    throw error
  }
}

const KEPT = 'applied-files'

/**
 * Keeps the project's files from before and after an apply in the task's folder, so that it can be undone when the
 * user has edited them since and the private copy is gone.
 */
export function keptVersions(folder: string) {
  const root = join(folder, KEPT)
  const before = (path: string): Promise<Version> => readVersion(join(root, 'before', path))
  const isComplete = async (): Promise<boolean> =>
    (await lstat(join(root, 'after')).catch(() => null)) !== null

  return {
    clear: () => rm(root, { recursive: true, force: true }),

    async keep(moment: 'before' | 'after', project: string, paths: readonly string[]): Promise<void> {
      await mkdir(join(root, moment), { recursive: true, mode: 0o700 })
      for (const path of paths)
        await writeVersion(join(root, moment, path), await readVersion(join(project, path)))
    },

    /** False when the apply was cut off before it kept the files from after it. */
    isComplete,

    before,

    async read(path: string): Promise<{ before: Version; after: Version } | null> {
      return (await isComplete())
        ? { before: await before(path), after: await readVersion(join(root, 'after', path)) }
        : null
    },
  }
}
