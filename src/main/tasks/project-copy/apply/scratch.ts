import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { GitError, type RunGit } from '../../../desktop/toolchain/git/run-git.ts'
import { changedPaths, readPatch } from '../patch/read-patch.ts'
import { keepFilesUnconverted } from '../unconverted.ts'
import { EXECUTABLE, readVersions, type Version, type Versions, writeVersion } from './kept-versions.ts'
import { type OwnVersions, ownVersions } from './own-versions.ts'

const APPLY_TIMEOUT_MS = 60_000
const READABLE = 0o444
const SHA256_INDEX = /^index [\da-f]{64}\.\./m

/** In `--include`, the name is a pattern. */
export const literal = (path: string): string => path.replace(/[\\*?[\]]/g, '\\$&')

export const isBlank = (patch: Buffer): boolean => patch.toString('latin1').trim() === ''

/** Git knows only whether a file can be run. */
function withModeOf(own: Version, changed: Version): Version {
  if (!own || !changed || own.isLink || changed.isLink) return changed
  const isSame = ((own.mode & EXECUTABLE) === 0) === ((changed.mode & EXECUTABLE) === 0)
  const runs = changed.mode & EXECUTABLE ? (own.mode & READABLE) >> 2 : 0
  return { ...changed, mode: isSame ? own.mode : (own.mode & ~EXECUTABLE) | runs }
}

/** Makes an empty repository that keeps files byte for byte. */
export async function createScratchRepository(git: RunGit, folder: string, format = 'sha1'): Promise<void> {
  await rm(folder, { recursive: true, force: true })
  await mkdir(folder, { recursive: true, mode: 0o700 })
  await git(folder, ['init', '--quiet', '--template=', `--object-format=${format}`])
  await keepFilesUnconverted(folder)
}

export interface Scratch {
  /** The project's files that the patch concerns. */
  own: OwnVersions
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
  const run = (...args: string[]) => git(folder, args, { timeoutMs: APPLY_TIMEOUT_MS })
  try {
    await createScratchRepository(
      git,
      folder,
      SHA256_INDEX.test(patch.toString('latin1')) ? 'sha256' : 'sha1',
    )
    const own = await ownVersions(project, changedPaths(readPatch(patch)))
    const inTheWay = await readVersions(project, new Set([...own.blocked.values()].flat()))
    for (const [path, version] of [...own.versions, ...inTheWay])
      if (version) await writeVersion(join(folder, path), version)
    return await work({
      own,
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
        return versionsIn(folder, own.versions)
      },
    })
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

/** Reads what git has made of the user's files in a scratch repository. */
export async function versionsIn(folder: string, own: Versions): Promise<Versions> {
  const { versions } = await ownVersions(folder, [...own.keys()])
  return new Map([...versions].map(([path, version]) => [path, withModeOf(own.get(path) ?? null, version)]))
}
