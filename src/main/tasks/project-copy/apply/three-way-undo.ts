import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { GitError, type RunGit } from '../../../desktop/toolchain/git/run-git.ts'
import { NothingAppliedError } from '../refusals.ts'
import { isSameVersion, keptVersions, readVersion, type Version, writeVersion } from './kept-versions.ts'

/** The user's file without the task's change. Git merges the step from the task's version back to the earlier one. */
async function mergedVersion(
  git: RunGit,
  scratch: string,
  versions: { current: Version; task: Version; original: Version },
): Promise<Version> {
  for (const [name, version] of Object.entries(versions)) await writeVersion(join(scratch, name), version)
  // Without "-p" the result goes into the first file, byte for byte.
  await git(scratch, ['merge-file', '--quiet', 'current', 'task', 'original'])
  return readVersion(join(scratch, 'current'))
}

/**
 * What the changed files hold once the task's change is taken out and the user's later edits stay. `merged` names the
 * files with such edits.
 */
export async function threeWayUndo(
  git: RunGit,
  project: string,
  folder: string,
  paths: readonly string[],
): Promise<{ versions: Map<string, Version>; merged: string[] }> {
  const versions = new Map<string, Version>()
  const merged: string[] = []
  const scratch = join(folder, '.undo-merge')
  const kept = keptVersions(folder)
  await rm(scratch, { recursive: true, force: true })
  await mkdir(scratch, { mode: 0o700 })
  try {
    for (const path of paths) {
      const { before, after } = await kept.read(path)
      const current = await readVersion(join(project, path))
      if (isSameVersion(current, after) || isSameVersion(current, before)) {
        versions.set(path, before)
        continue
      }
      if (!before || !after || !current || [before, after, current].some(({ isLink }) => isLink))
        throw new NothingAppliedError(
          `Not undone: ${path} was added, deleted or renamed since, so the task's change cannot be taken out safely. Nothing was changed.`,
        )
      try {
        versions.set(path, await mergedVersion(git, scratch, { current, task: after, original: before }))
        merged.push(path)
      } catch (error) {
        if (!(error instanceof GitError)) throw error
        throw new NothingAppliedError(
          `Not undone: you changed the same lines the task changed in ${path}, so taking the task's change out would also undo yours. Nothing was changed.`,
        )
      }
    }
    return { versions, merged }
  } finally {
    await rm(scratch, { recursive: true, force: true })
  }
}
