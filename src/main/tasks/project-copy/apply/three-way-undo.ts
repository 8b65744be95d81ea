import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { RunGit } from '../../../desktop/toolchain/git/run-git.ts'
import { NothingAppliedError } from '../refusals.ts'
import { isSameVersion, keptVersions, readVersion, type Version } from './kept-versions.ts'
import { mergedWith } from './merge-version.ts'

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
      const bytes = await mergedWith(git, scratch, {
        current: current.bytes,
        from: after.bytes,
        to: before.bytes,
      })
      if (!bytes)
        throw new NothingAppliedError(
          `Not undone: you changed the same lines the task changed in ${path}, so taking the task's change out would also undo yours. Nothing was changed.`,
        )
      versions.set(path, { ...current, bytes })
      merged.push(path)
    }
    return { versions, merged }
  } finally {
    await rm(scratch, { recursive: true, force: true })
  }
}
