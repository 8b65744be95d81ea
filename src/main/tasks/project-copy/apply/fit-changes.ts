import { readFile } from 'node:fs/promises'
import { join, relative } from 'node:path'
import type { ConflictFile } from '../../../../shared/tasks/task.ts'
import type { RunGit } from '../../../desktop/toolchain/git/run-git.ts'
import type { TaskWorkspace } from '../../contract/project-copies.ts'
import { changedPaths, type FilePatch, readPatch } from '../patch/read-patch.ts'
import { isFolder } from '../patch/write-patch.ts'
import { NothingAppliedError } from '../refusals.ts'
import { conflictIn } from './conflicts.ts'
import { isSameIn, type Versions } from './kept-versions.ts'
import { mergeVersions } from './merge-versions.ts'
import { literal, type Scratch, withScratch } from './scratch.ts'

const CLASHES_MAX = 20

export type Fit =
  /** What the project's changed files hold now, and with the task's changes. */
  | { state: 'fits'; before: Versions; after: Versions }
  /** The project has all changes already. */
  | { state: 'there' }
  /** The files that the user has changed in the same places. Empty when the files clash only together. */
  | { state: 'clashes'; files: readonly ConflictFile[] }

type CopyPlace = Pick<TaskWorkspace, 'path' | 'sourceRoot' | 'sourcePath'>

export interface FitDeps {
  git: RunGit
  workspace: CopyPlace
  /** The file with the task's changes. */
  path: string
  /** The path of a folder that doesn't exist yet. */
  folder: string
}

/** The folder of the copy that stands for the top of the user's project. */
export const topOfCopy = ({ path, sourceRoot, sourcePath }: CopyPlace): string =>
  join(path, relative(sourcePath, sourceRoot))

/** Returns the changed files as the task found them and as it left them, or null once the copy is gone. */
export async function versionsInCopy(
  { git, workspace, path, folder }: FitDeps,
  patch: Buffer,
): Promise<{ found: Versions; left: Versions } | null> {
  if (!(await isFolder(workspace.path))) return null
  const place = { project: topOfCopy(workspace), folder: `${folder}-copy`, patch }
  return withScratch(git, place, async ({ own, fits, patched }) => {
    if (!(await fits('--reverse', path)))
      throw new NothingAppliedError("Not applied: the task's files have just changed. Try again in a moment.")
    return { found: await patched('--reverse', path), left: own.versions }
  })
}

/** Without the copy, nothing tells which of several equal places the task has changed. */
async function fitPatch(
  path: string,
  files: readonly FilePatch[],
  { own, fits, patched }: Scratch,
): Promise<Fit> {
  if (await fits(path)) return { state: 'fits', before: own.versions, after: await patched(path) }
  if (await fits('--reverse', path)) return { state: 'there' }
  const clashes: ConflictFile[] = []
  for (const file of files.slice(0, CLASHES_MAX))
    if (!(await fits(`--include=${literal(file.path)}`, path)))
      clashes.push(conflictIn(file, { mine: own.versions }))
  return { state: 'clashes', files: clashes }
}

/** Finds out what the project's files hold with the task's changes. The project stays as it is. */
export async function fitChanges(deps: FitDeps): Promise<Fit> {
  const { git, workspace, path, folder } = deps
  const patch = await readFile(path)
  const files = readPatch(patch)
  return withScratch(git, { project: workspace.sourceRoot, folder, patch }, async (scratch) => {
    const copy = await versionsInCopy(deps, patch)
    if (!copy) return fitPatch(path, files, scratch)
    const { versions: before, blocked } = scratch.own
    // In a file that the user has left alone, the patch finds its own place.
    if (blocked.size === 0 && isSameIn(before, copy.found))
      return { state: 'fits', before, after: await scratch.patched(path) }
    const merge = { current: before, from: copy.found, to: copy.left }
    const { versions: after, clashes } = await mergeVersions(git, `${folder}-merge`, merge)
    if (clashes.size + blocked.size === 0)
      return isSameIn(after, before) ? { state: 'there' } : { state: 'fits', before, after }
    const clashing = files.filter((file) =>
      changedPaths([file]).some((name) => clashes.has(name) || blocked.has(name)),
    )
    const versions = { mine: before, found: copy.found, merged: after }
    return {
      state: 'clashes',
      files: clashing.slice(0, CLASHES_MAX).map((file) => conflictIn(file, versions)),
    }
  })
}
