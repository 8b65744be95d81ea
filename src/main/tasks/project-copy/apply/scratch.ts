import { lstat, mkdir, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { GitError, type RunGit } from '../../../desktop/toolchain/git/run-git.ts'
import { changedPaths, readPatch } from '../patch/read-patch.ts'
import { keepFilesUnconverted } from '../unconverted.ts'
import { EXECUTABLE, readVersion, type Version, type Versions, writeVersion } from './kept-versions.ts'

const APPLY_TIMEOUT_MS = 60_000
const READABLE = 0o444
const SHA256_INDEX = /^index [\da-f]{64}\.\./m

/** In `--include`, the name is a pattern. */
export const literal = (path: string): string => path.replace(/[\\*?[\]]/g, '\\$&')

export const isBlank = (patch: Buffer): boolean => patch.toString('latin1').trim() === ''

/** Git knows only whether a file can be run. */
export function withModeOf(own: Version, changed: Version): Version {
  if (!own || !changed || own.isLink || changed.isLink) return changed
  const isSame = ((own.mode & EXECUTABLE) === 0) === ((changed.mode & EXECUTABLE) === 0)
  const runs = changed.mode & EXECUTABLE ? (own.mode & READABLE) >> 2 : 0
  return { ...changed, mode: isSame ? own.mode : (own.mode & ~EXECUTABLE) | runs }
}

/** The links and files of the project that stand where the path needs a folder. */
async function inTheWay(root: string, path: string): Promise<string[]> {
  const found: string[] = []
  for (let folder = dirname(path); folder !== '.'; folder = dirname(folder)) {
    const facts = await lstat(join(root, folder)).catch(() => null)
    if (facts && !facts.isDirectory()) found.push(folder)
  }
  return found
}

export interface Scratch {
  /** The project's version of a file. Undefined when a link or a file stands in the place of one of its folders. */
  own(path: string): Version | undefined
  /** Lets the patch meet this version of a file in place of the project's. */
  replace(path: string, version: Version): Promise<void>
  /** Whether the patch fits. Rejects when that could not be checked. */
  fits(...args: string[]): Promise<boolean>
  /** Returns the project's files with the patch. The project stays as it is. */
  patched(...args: string[]): Promise<Versions>
}

/**
 * Runs the work with a repository of its own, which holds only those files of the project that the patch concerns. In the
 * project itself, git would convert them. `folder` must not exist.
 */
export async function withScratch<Result>(
  git: RunGit,
  { project, folder, patch }: { project: string; folder: string; patch: Buffer },
  work: (scratch: Scratch) => Promise<Result>,
): Promise<Result> {
  const paths = changedPaths(readPatch(patch))
  const run = (...args: string[]) => git(folder, args, { timeoutMs: APPLY_TIMEOUT_MS })
  await rm(folder, { recursive: true, force: true })
  await mkdir(folder, { recursive: true, mode: 0o700 })
  try {
    const format = SHA256_INDEX.test(patch.toString('latin1')) ? 'sha256' : 'sha1'
    await run('init', '--quiet', '--template=', `--object-format=${format}`)
    await keepFilesUnconverted(folder)
    const own = new Map<string, Version>()
    const blocked = new Set<string>()
    for (const path of paths) {
      const blocking = await inTheWay(project, path)
      if (blocking.length > 0) blocked.add(path)
      // A file behind a link is not the project's.
      own.set(path, blocking.length > 0 ? null : await readVersion(join(project, path)))
      for (const name of blocking) own.set(name, await readVersion(join(project, name)))
    }
    for (const [path, version] of own) if (version) await writeVersion(join(folder, path), version)
    return await work({
      own: (path) => (blocked.has(path) ? undefined : (own.get(path) ?? null)),
      replace: (path, version) => writeVersion(join(folder, path), version),
      async fits(...args) {
        try {
          await run('apply', '--check', ...args)
          return true
        } catch (error) {
          if (error instanceof GitError) return false
          throw error
        }
      },
      async patched(...args) {
        await run('apply', ...args)
        const versions = new Map<string, Version>()
        for (const path of paths)
          versions.set(path, withModeOf(own.get(path) ?? null, await readVersion(join(folder, path))))
        return versions
      },
    })
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
