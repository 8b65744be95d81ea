/*
 * Applies a task's patch to the user's project and takes it out again. Each operation that
 * `createApply` returns runs under the project's lock, so the scratch folders and the kept files
 * in the task's folder have one user at a time. An apply writes the patch, works out the new
 * contents without touching the project, saves the patch as the applied one, and then writes
 * through `change`. An undo starts from that saved patch and the kept files. The presence of both
 * is also how a second apply recognises that the first had finished.
 */
import { copyFile, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import type { RunGit } from '../../../desktop/toolchain/git/run-git.ts'
import type { TaskWorkspace } from '../../contract/project-copies.ts'
import { changedPaths, readPatch } from '../patch/read-patch.ts'
import type { Patches } from '../patch/write-patch.ts'
import type { WithProjectLock } from '../project-lock.ts'
import { ChangesThereError, NothingAppliedError, WorkspaceConflictError } from '../refusals.ts'
import { requireProject } from '../relocate.ts'
import { fitChanges } from './fit-changes.ts'
import {
  appliedPatchOf,
  isSameVersion,
  keptVersions,
  NotPutBackError,
  readVersions,
  type Versions,
  writeAll,
} from './kept-versions.ts'
import { openInApps, openInAppsLine } from './open-in-apps.ts'
import { installsFor } from './packages-to-install.ts'
import { isBlank, type Scratch, withScratch } from './scratch.ts'
import { settleChange } from './settle-change.ts'
import { takeUserVersions } from './take-user-versions.ts'
import { threeWayUndo } from './three-way-undo.ts'

const MESSAGE_MAX = 2000

interface ApplyDeps {
  os: Pick<OperatingSystem, 'name' | 'run'>
  runGit: RunGit
  patches: Patches
  withProjectLock: WithProjectLock
}

/** Brings a task's changes into the user's project, and takes them out again. A refusal leaves the project as it was. */
export function createApply({ os, runGit, patches, withProjectLock }: ApplyDeps) {
  /** Keeps the files from before and after first, so that the next start can end a change that is cut off. */
  async function change(
    action: 'apply' | 'undo',
    project: string,
    folder: string,
    next: Versions,
  ): Promise<void> {
    // Apply and undo keep their files in separate folders, so a failed undo clears its own set and
    // leaves that of the apply, from which the undo can be tried again.
    const kept = keptVersions(folder, action)
    try {
      // The keys of `next` decide what is kept from before. A file that the change will create is
      // read as null, so going back means deleting it.
      await kept.keep(await readVersions(project, next.keys()), next)
      await writeAll(project, next)
    } catch (error) {
      // The kept files are the only whole ones then.
      if (error instanceof NotPutBackError) throw error
      // A failure to clean up is swallowed, because the error of the change itself is the one to
      // report.
      await kept.clear().catch(() => {})
      const refusal = `${action === 'apply' ? 'Not applied' : 'Not undone'}: ${messageOf(error)}`
      throw new NothingAppliedError(refusal.slice(0, MESSAGE_MAX), { cause: error })
    }
  }

  const scratchOf = <Result>(
    { sourceRoot: project }: TaskWorkspace,
    folder: string,
    patch: Buffer,
    work: (scratch: Scratch) => Promise<Result>,
  ): Promise<Result> => withScratch(runGit, { project, folder: join(folder, '.apply'), patch }, work)

  /** After an apply that was cut off once it had done its work. The user can undo it like any other. */
  async function wasApplied(folder: string, patch: Buffer): Promise<boolean> {
    const applied = await readFile(appliedPatchOf(folder)).catch(() => null)
    return applied?.equals(patch) === true && (await keptVersions(folder).isComplete())
  }

  // A file that the patch deletes must still be absent: both sides are then null, which counts as
  // the same. Of the mode, only the executable bits are compared.
  async function isAsApplied(project: string, folder: string, names: readonly string[]): Promise<boolean> {
    for (const [name, version] of await readVersions(project, names))
      if (!isSameVersion(version, (await keptVersions(folder).read(name)).after)) return false
    return true
  }

  async function applyUnlocked(workspace: TaskWorkspace, folder: string) {
    const { sourceRoot } = workspace
    const path = await patches.write(workspace, folder)
    const patch = await readFile(path)
    if (isBlank(patch)) {
      // An empty patch is saved as well, so that a later undo finds it and ends at once instead of
      // working on an older one.
      await copyFile(path, appliedPatchOf(folder))
      return { openIn: [] }
    }
    const names = changedPaths(readPatch(patch))
    const isRepeated = await wasApplied(folder, patch)
    // If the user has edited a file since the first apply, this check fails and the merge below
    // decides. When it finds all changes there, a repeated apply still succeeds, where a first one
    // is refused.
    if (isRepeated && (await isAsApplied(sourceRoot, folder, names))) return { openIn: [] }
    // This can take seconds. What the user saves in these apps meanwhile must be a part of what is merged.
    const open = await openInApps(
      os,
      names.map((name) => join(sourceRoot, name)),
    ).catch(() => [])
    const fit = await fitChanges({ git: runGit, workspace, path, folder: join(folder, '.apply') })
    if (fit.state === 'there') {
      if (isRepeated) return { openIn: [] }
      throw new ChangesThereError()
    }
    if (fit.state === 'clashes') {
      // Files are named only when they clash by themselves. An empty list means that each fits
      // alone but not together, so there is nothing to show for one file.
      if (fit.files.length > 0) throw new WorkspaceConflictError([...fit.files])
      throw new NothingAppliedError('Not applied: the changes do not fit your project as it is now.')
    }
    const { before, after } = fit
    // The patch is saved before the project changes. If the work is cut off after that, the next
    // start and an undo can tell which files were concerned.
    await copyFile(path, appliedPatchOf(folder))
    await change('apply', sourceRoot, folder, after)
    // Apps are mentioned only for files whose contents this apply has altered. A file that already
    // held the task's version needs no reload.
    const changed = open.filter(({ file }) =>
      [...after].some(
        ([name, version]) =>
          join(sourceRoot, name) === file && !isSameVersion(version, before.get(name) ?? null),
      ),
    )
    const installs = installsFor(workspace, before, after)
    const note = [
      installs && `Its packages have changed: run ${installs}.`,
      openInAppsLine(changed, sourceRoot),
    ]
      .filter(Boolean)
      .join(' ')
    // Two apps may have the same file open, so the paths are made unique.
    return { openIn: [...new Set(changed.map(({ file }) => file))], ...(note && { note }) }
  }

  /** For a change that an earlier version of Jarn applied without keeping its files. */
  const reversed = (workspace: TaskWorkspace, folder: string, patch: Buffer): Promise<Versions> =>
    scratchOf(workspace, folder, patch, async (scratch) => {
      const args = ['--reverse', appliedPatchOf(folder)]
      if (await scratch.fits(...args)) return scratch.patched(...args)
      throw new NothingAppliedError('Not undone: the saved changes could not be read.')
    })

  async function undo(
    workspace: TaskWorkspace,
    folder: string,
  ): Promise<{ merged: string[]; note?: string }> {
    const { sourceRoot } = workspace
    const patch = await readFile(appliedPatchOf(folder))
    if (isBlank(patch)) return { merged: [] }
    const kept = keptVersions(folder)
    // With a complete set of kept files, edits made since the apply can be merged, and `merged`
    // names those files. Without it, the saved patch is reversed as a whole or not at all.
    const { versions, merged } = (await kept.isComplete())
      ? await threeWayUndo(runGit, sourceRoot, folder, changedPaths(readPatch(patch)))
      : { versions: await reversed(workspace, folder, patch), merged: [] }
    // Read before the write, since the install note compares the project from before the undo with
    // the versions it writes.
    const before = await readVersions(sourceRoot, versions.keys())
    await change('undo', sourceRoot, folder, versions)
    // Cleared only after the project is written. From then on a new apply of the same patch no
    // longer counts as a repeated one.
    await kept.clear()
    await keptVersions(folder, 'undo').clear()
    const installs = installsFor(workspace, before, versions)
    return {
      merged,
      ...(installs && { note: `If you have installed its new packages, run ${installs} again.` }),
    }
  }

  const locked =
    <Rest extends unknown[], Result>(
      work: (workspace: TaskWorkspace, folder: string, ...rest: Rest) => Promise<Result>,
    ) =>
    async (workspace: TaskWorkspace, folder: string, ...rest: Rest): Promise<Result> => {
      const project = await requireProject(workspace)
      return withProjectLock(project, () => work(workspace, folder, ...rest))
    }

  return {
    apply: locked(applyUnlocked),
    undo: locked(undo),
    takeUserVersions: locked(async (workspace, folder, paths: readonly string[]) => {
      const path = await patches.write(workspace, folder)
      const deps = { git: runGit, workspace, path, folder: join(folder, '.take'), base: workspace.base }
      return takeUserVersions(deps, paths)
    }),
    settle: locked(async ({ sourceRoot }, folder, action: 'apply' | 'undo') => {
      // Without a saved patch, an empty one stands in, so settling goes on instead of failing.
      const patch = await readFile(appliedPatchOf(folder)).catch(() => Buffer.alloc(0))
      return settleChange(sourceRoot, folder, changedPaths(readPatch(patch)), action)
    }),
  }
}
