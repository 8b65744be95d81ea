import { mkdir, readFile, rm } from 'node:fs/promises'
import { join, relative } from 'node:path'
import type { RunGit } from '../../../desktop/toolchain/git/run-git.ts'
import type { TaskWorkspace } from '../../contract/project-copies.ts'
import { changedPaths, type FilePatch, readPatch } from '../patch/read-patch.ts'
import { isFolder } from '../patch/write-patch.ts'
import { EXECUTABLE, isSameVersion, type Version, type Versions } from './kept-versions.ts'
import { mergedWith } from './merge-version.ts'
import { movedHunks } from './moved-hunks.ts'
import { literal, type Scratch, withModeOf, withScratch } from './scratch.ts'

const CHECKED_MAX = 20

export type Fit =
  /** What the project's changed files hold now, and with the task's changes. */
  | { state: 'fits'; before: Versions; after: Versions }
  /** The project has all changes already. */
  | { state: 'there' }
  /** The files that the user has changed in the same places, with their hunks where the user has these lines. Empty when the files clash only together. */
  | { state: 'clashes'; files: readonly FilePatch[] }

interface CopyVersions {
  /** A file as the task found it. */
  found(path: string): Version
  /** A file as the task left it. */
  left(path: string): Version
}

interface FitDeps {
  git: RunGit
  workspace: Pick<TaskWorkspace, 'path' | 'sourceRoot' | 'sourcePath'>
  /** The file with the task's changes. */
  path: string
  /** The path of a folder that doesn't exist yet. */
  folder: string
}

/** Null once the copy is gone. */
async function versionsInCopy(
  { git, workspace, path, folder }: FitDeps,
  patch: Buffer,
): Promise<CopyVersions | null> {
  const { path: copy, sourceRoot, sourcePath } = workspace
  if (!(await isFolder(copy))) return null
  const place = { project: join(copy, relative(sourcePath, sourceRoot)), folder: `${folder}-copy`, patch }
  return withScratch(git, place, async ({ fits, patched, own }) => {
    if (!(await fits('--reverse', path))) return null
    const earlier = await patched('--reverse', path)
    return { found: (name) => earlier.get(name) ?? null, left: (name) => own(name) ?? null }
  })
}

/** Merges the task's change of one file into the user's version. Undefined when they don't merge. */
async function mergedFile(
  { git, folder }: FitDeps,
  { own }: Scratch,
  copy: CopyVersions,
  file: FilePatch,
): Promise<Versions | undefined> {
  const { path, previousPath = path, isBinary } = file
  const names = changedPaths([file])
  const isReachable = names.every((name) => own(name) !== undefined)
  if (isReachable && names.every((name) => isSameVersion(own(name)!, copy.left(name))))
    return new Map(names.map((name) => [name, own(name)!]))
  const isRenamed = previousPath !== path
  // The user may have renamed it too.
  const mine = own(previousPath) ?? (isRenamed ? own(path) : null)
  const isTaken = isRenamed && own(previousPath) !== null && own(path) !== null
  const [found, left] = [copy.found(previousPath), copy.left(path)]
  if (!mine || !found || !left || isBinary || isTaken || [mine, found, left].some(({ isLink }) => isLink))
    return undefined
  const bytes = await mergedWith(git, folder, { current: mine.bytes, from: found.bytes, to: left.bytes })
  if (!bytes) return undefined
  const isModeChanged = (found.mode & EXECUTABLE) !== (left.mode & EXECUTABLE)
  const merged = withModeOf(mine, { ...mine, bytes, mode: (isModeChanged ? left : mine).mode })
  return new Map([
    [previousPath, null],
    [path, merged],
  ])
}

async function mergeFiles(
  deps: FitDeps,
  scratch: Scratch,
  copy: CopyVersions,
  files: readonly FilePatch[],
): Promise<{ merged: Versions; clashes: FilePatch[] }> {
  const merged = new Map<string, Version>()
  const clashes: FilePatch[] = []
  const folder = `${deps.folder}-merge`
  await mkdir(folder, { recursive: true, mode: 0o700 })
  const whereUserHasIt = async (file: FilePatch) => {
    const name = file.previousPath ?? file.path
    const [mine, found] = [scratch.own(name), copy.found(name)]
    if (!mine || !found || file.isBinary) return file
    return movedHunks(deps.git, folder, file, { found: found.bytes, mine: mine.bytes })
  }
  try {
    for (const file of files) {
      const versions = await mergedFile({ ...deps, folder }, scratch, copy, file)
      if (!versions) clashes.push(await whereUserHasIt(file))
      for (const [name, version] of versions ?? []) merged.set(name, version)
    }
    return { merged, clashes }
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

/** Finds out what the project's files hold with the task's changes. The project stays as it is. */
export async function fitChanges(deps: FitDeps): Promise<Fit> {
  const { git, workspace, path, folder } = deps
  const patch = await readFile(path)
  const files = readPatch(patch)
  const place = { project: workspace.sourceRoot, folder, patch }
  return withScratch(git, place, async (scratch) => {
    const { own, fits } = scratch
    const before = new Map(changedPaths(files).map((name) => [name, own(name) ?? null]))
    if (await fits(path)) return { state: 'fits', before, after: await scratch.patched(path) }
    if (await fits('--reverse', path)) return { state: 'there' }

    const misfits = async (some: readonly FilePatch[]) => {
      const found: FilePatch[] = []
      for (const file of some) if (!(await fits(`--include=${literal(file.path)}`, path))) found.push(file)
      return found
    }
    const copy = await versionsInCopy(deps, patch)
    if (!copy) return { state: 'clashes', files: await misfits(files.slice(0, CHECKED_MAX)) }

    const isUnchanged = (versions: Versions) =>
      [...versions].every(([name, version]) => isSameVersion(version, before.get(name) ?? null))
    // The patch fits a file that the user has left alone.
    const edited = await misfits(
      files.filter((file) =>
        changedPaths([file]).some((name) => !isSameVersion(before.get(name) ?? null, copy.found(name))),
      ),
    )
    const { merged, clashes } = await mergeFiles(deps, scratch, copy, edited)
    if (clashes.length > 0) {
      // A function that was moved before the apply takes the patch back, but doesn't merge.
      let isThere = edited.length === files.length && isUnchanged(merged)
      for (const { path: name, previousPath = name } of clashes)
        isThere &&= await fits('--reverse', `--include=${literal(previousPath)}`, path)
      return isThere ? { state: 'there' } : { state: 'clashes', files: clashes }
    }
    for (const name of merged.keys()) await scratch.replace(name, copy.found(name))
    if (!(await fits(path))) return { state: 'clashes', files: await misfits(files.slice(0, CHECKED_MAX)) }
    const after = new Map([...(await scratch.patched(path)), ...merged])
    return isUnchanged(after) ? { state: 'there' } : { state: 'fits', before, after }
  })
}
