import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { pause } from '../../../../shared/util/pause.ts'
import { listWords } from '../../../../shared/util/words.ts'
import type { RunGit } from '../../../desktop/toolchain/git/run-git.ts'
import type { SettledChange, TaskWorkspace } from '../../contract/project-copies.ts'
import { changedPaths, type FilePatch, readPatch } from '../patch/read-patch.ts'
import { appliedPatchOf, isBlank, literal, type Project, patchFits } from './git-apply.ts'
import { isSameVersion, keptVersions, readVersion, type Version, writeAll } from './kept-versions.ts'

const FILES_NAMED = 3
/** Their names must fit into one command line. */
const FILES_AT_ONCE = 500
const LOOKS = 3
const BETWEEN_LOOKS_MS = 1000

/** Whether the last applied patch is in the project. Undefined when the project can't tell. */
async function backgroundWorkspaceApplied(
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

/** The files that hold the task's change. Git is asked about as many at once as fit together. */
async function writtenAmong(
  files: readonly FilePatch[],
  fits: (files: readonly FilePatch[]) => Promise<boolean>,
): Promise<FilePatch[]> {
  if (files.length === 0) return []
  if (files.length <= FILES_AT_ONCE && (await fits(files))) return [...files]
  if (files.length === 1) return []
  const middle = Math.ceil(files.length / 2)
  return [
    ...(await writtenAmong(files.slice(0, middle), fits)),
    ...(await writtenAmong(files.slice(middle), fits)),
  ]
}

/** Takes back the files that an apply had written. Returns the paths of those that have changed since and stay as they are. */
async function takeBack(runGit: RunGit, workspace: TaskWorkspace, folder: string): Promise<string[]> {
  const { sourceRoot } = workspace
  const patch = appliedPatchOf(folder)
  const kept = keptVersions(folder)
  const versions = new Map<string, Version>()
  const restore = async (file: FilePatch): Promise<void> => {
    for (const name of changedPaths([file])) versions.set(name, await kept.before(name))
  }
  const isUntouched = async (file: FilePatch): Promise<boolean> => {
    for (const name of changedPaths([file]))
      if (!isSameVersion(await readVersion(join(sourceRoot, name)), await kept.before(name))) return false
    return true
  }
  const changed: FilePatch[] = []
  for (const file of readPatch(await readFile(patch))) {
    if (await isUntouched(file)) continue
    // Git removes all files before it writes the new ones.
    const isGone = !(await readVersion(join(sourceRoot, file.path)))?.bytes.length
    if (isGone) await restore(file)
    else changed.push(file)
  }
  const written = await writtenAmong(changed, (files) =>
    patchFits(
      runGit,
      workspace,
      '--reverse',
      ...files.map(({ path }) => `--include=${literal(path)}`),
      patch,
    ),
  )
  for (const file of written) await restore(file)
  await writeAll(sourceRoot, versions)
  return changed.filter((file) => !written.includes(file)).map(({ path }) => path)
}

/** Brings the project into a known state after an apply or undo that was cut off, and tells whether it has the change. */
export async function settleChange(
  runGit: RunGit,
  workspace: TaskWorkspace,
  folder: string,
  action: 'apply' | 'undo',
): Promise<SettledChange> {
  const kept = keptVersions(folder)
  let applied = await backgroundWorkspaceApplied(runGit, workspace, folder, action)
  // Git outlives a crash of the application and may still be writing.
  for (let looks = 1; applied === undefined && looks < LOOKS; looks++) {
    await pause(BETWEEN_LOOKS_MS)
    applied = await backgroundWorkspaceApplied(runGit, workspace, folder, action)
  }
  if (applied === false) await kept.clear()
  if (applied !== undefined) return { applied }
  if (action === 'undo' || (await kept.isComplete()))
    return {
      applied: true,
      ...(action === 'undo' && { note: 'Jarn stopped while it undid this change. Undo it again.' }),
    }
  const edited = await takeBack(runGit, workspace, folder)
  await kept.clear()
  const named = listWords(edited.slice(0, FILES_NAMED))
  return {
    applied: false,
    ...(named && { note: `Jarn stopped while it applied this change. Compare ${named} with the review.` }),
  }
}
