import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { listWords } from '../../../../shared/util/words.ts'
import type { RunGit } from '../../../desktop/toolchain/git/run-git.ts'
import type { SettledChange, TaskWorkspace } from '../../contract/project-copies.ts'
import { readPatch } from '../patch/read-patch.ts'
import { appliedPatchOf, isBlank, literal, type Project, patchFits } from './git-apply.ts'
import { keptVersions, readVersion, type Version, writeAll } from './kept-versions.ts'

const FILES_NAMED = 3

/** Whether the last applied patch is in the project. Undefined when the project can't tell. */
async function isApplied(
  runGit: RunGit,
  workspace: Project,
  folder: string,
  action: 'apply' | 'undo',
): Promise<boolean | undefined> {
  const path = appliedPatchOf(folder)
  const patch = await readFile(path).catch((error) => {
    if (action === 'undo' || error.code !== 'ENOENT') throw error
    return Buffer.alloc(0)
  })
  if (isBlank(patch)) return false
  const [forward, reverse] = await Promise.all([
    patchFits(runGit, workspace, path),
    patchFits(runGit, workspace, '--reverse', path),
  ])
  return forward === reverse ? undefined : reverse
}

/** Takes back the files that an apply had written. `edited` are those that have changed since and stay as they are. */
async function takeBack(
  runGit: RunGit,
  workspace: TaskWorkspace,
  folder: string,
): Promise<{ edited: string[] }> {
  const { sourceRoot } = workspace
  const patch = appliedPatchOf(folder)
  const kept = keptVersions(folder)
  const versions = new Map<string, Version>()
  const edited: string[] = []
  for (const { path, previousPath } of readPatch(await readFile(patch))) {
    const only = `--include=${literal(path)}`
    if (await patchFits(runGit, workspace, only, patch)) continue
    const current = await readVersion(join(sourceRoot, path))
    const isWritten = await patchFits(runGit, workspace, '--reverse', only, patch)
    // Git removes a file before it writes the new one.
    if (isWritten || !current?.bytes.length)
      for (const name of previousPath ? [previousPath, path] : [path])
        versions.set(name, await kept.before(name))
    else edited.push(path)
  }
  await writeAll(sourceRoot, versions)
  return { edited }
}

/** Brings the project into a known state after an apply or undo that was cut off, and tells whether it has the change. */
export async function settleChange(
  runGit: RunGit,
  workspace: TaskWorkspace,
  folder: string,
  action: 'apply' | 'undo',
): Promise<SettledChange> {
  const kept = keptVersions(folder)
  const applied = await isApplied(runGit, workspace, folder, action)
  if (applied === false) await kept.clear()
  if (applied !== undefined) return { applied }
  if (action === 'undo' || (await kept.isComplete()))
    return {
      applied: true,
      ...(action === 'undo' && { note: 'Jarn stopped while it undid this change. Undo it again.' }),
    }
  const { edited } = await takeBack(runGit, workspace, folder)
  await kept.clear()
  const named = listWords(edited.slice(0, FILES_NAMED))
  return {
    applied: false,
    ...(named && { note: `Jarn stopped while it applied this change. Compare ${named} with the review.` }),
  }
}
