import { appendFile, readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { GitError, type RunGit } from '../../../desktop/toolchain/git/run-git.ts'
import { type Versions, writeVersion } from './kept-versions.ts'
import { createScratchRepository, versionsIn } from './scratch.ts'

const MERGE_TIMEOUT_MS = 60_000
/** No line of a file looks like a mark of this length. */
export const MARK_LENGTH = 97
/** Git's own way to merge, whatever program or other way the project names for a file. */
const ATTRIBUTES = `\n* merge conflict-marker-size=${MARK_LENGTH}\n`
/** A user may like to see or merge their own changes otherwise. */
const SETTINGS = {
  'merge.conflictStyle': 'merge',
  // The repository holds only some files of each folder.
  'merge.directoryRenames': 'false',
  'merge.renames': 'true',
  'merge.renormalize': 'false',
}

/** All three name the same paths. */
interface Merge {
  /** The user's files, which get the step between the other two versions. */
  current: Versions
  from: Versions
  to: Versions
}

export interface Merged {
  versions: Versions
  /** The paths that git could not merge. A text file among them has git's marks. */
  clashes: ReadonlySet<string>
}

/**
 * Merges a change of some files as `git merge` does. `folder` must not exist. With `ours`, the user's lines stay where both
 * have changed them.
 */
export async function mergeVersions(
  runGit: RunGit,
  folder: string,
  { current, from, to }: Merge,
  { ours = false } = {},
): Promise<Merged> {
  const git = (...args: string[]) => runGit(folder, args, { timeoutMs: MERGE_TIMEOUT_MS, settings: SETTINGS })

  /** Leaves these versions in the folder and in the index. */
  async function treeOf(versions: Versions): Promise<string> {
    for (const name of await readdir(folder))
      if (name !== '.git') await rm(join(folder, name), { recursive: true, force: true })
    await rm(join(folder, '.git/index'), { force: true })
    for (const [path, version] of versions) if (version) await writeVersion(join(folder, path), version)
    await git('add', '--all', '--force', '.')
    return (await git('write-tree')).trim()
  }

  try {
    await createScratchRepository(runGit, folder)
    await appendFile(join(folder, '.git/info/attributes'), ATTRIBUTES)
    const [base, theirs, own] = [await treeOf(from), await treeOf(to), await treeOf(current)]
    // With git's other algorithms, the change of a moved block ends up more often in an equal one that has taken its place.
    const options = ['--diff-algorithm=patience', ...(ours ? ['--ours'] : [])]
    let clashes: string[] = []
    try {
      await git('merge-recursive', ...options, base, '--', own, theirs)
    } catch (error) {
      if (!(error instanceof GitError)) throw error
      const rows = (await git('ls-files', '--unmerged', '-z')).split('\0')
      clashes = rows.filter(Boolean).map((row) => row.slice(row.indexOf('\t') + 1))
      if (clashes.length === 0) throw error
    }
    return { versions: await versionsIn(folder, current), clashes: new Set(clashes) }
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
