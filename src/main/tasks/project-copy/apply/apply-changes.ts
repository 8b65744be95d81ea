import { copyFile, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import type { RunGit } from '../../../desktop/toolchain/git/run-git.ts'
import type { TaskWorkspace } from '../../contract/project-copies.ts'
import { changedPaths, readPatch } from '../patch/read-patch.ts'
import type { Patches } from '../patch/write-patch.ts'
import type { WithProjectLock } from '../project-lock.ts'
import { NothingAppliedError, WorkspaceConflictError } from '../refusals.ts'
import { requireProject } from '../relocate.ts'
import { conflictingHunks } from './conflicts.ts'
import { appliedPatchOf, gitApply, isBlank, literal, type Project, patchFits } from './git-apply.ts'
import { keptVersions, readVersion, type Version, writeAll } from './kept-versions.ts'
import { threeWayUndo } from './merged-versions.ts'
import { openInApps, openInAppsLine } from './open-in-apps.ts'
import { settleChange } from './settle-change.ts'

const MESSAGE_MAX = 2000

interface ApplyDeps {
  os: Pick<OperatingSystem, 'name' | 'run'>
  runGit: RunGit
  patches: Patches
  withProjectLock: WithProjectLock
}

const refused = (refusal: string, error: unknown): NothingAppliedError =>
  new NothingAppliedError(`${refusal}: ${messageOf(error)}`.slice(0, MESSAGE_MAX), { cause: error })

/** Brings a task's changes into the user's project, and takes them out again. A refusal leaves the project as it was. */
export function createApply({ os, runGit, patches, withProjectLock }: ApplyDeps) {
  /** Changes the project by a patch that fits. A failure half way puts back what was there. */
  async function change(
    refusal: 'Not applied' | 'Not undone',
    project: Project,
    paths: readonly string[],
    ...args: string[]
  ): Promise<void> {
    const earlier = new Map<string, Version>()
    for (const path of paths) earlier.set(path, await readVersion(join(project.sourceRoot, path)))
    try {
      await gitApply(runGit, project, ...args)
    } catch (error) {
      await writeAll(project.sourceRoot, earlier)
      throw refused(refusal, error)
    }
  }

  async function applyUnlocked(workspace: TaskWorkspace, folder: string) {
    const { sourceRoot } = workspace
    const path = await patches.write(workspace, folder)
    const patch = await readFile(path)
    if (isBlank(patch)) {
      await copyFile(path, appliedPatchOf(folder))
      return { openIn: [] }
    }
    const files = readPatch(patch)
    try {
      await gitApply(runGit, workspace, '--check', path)
    } catch (error) {
      if (await patchFits(runGit, workspace, '--reverse', path)) {
        // An apply that was cut off had done its work. The user can undo it like any other.
        const applied = await readFile(appliedPatchOf(folder)).catch(() => null)
        if (applied?.equals(patch)) return { openIn: [] }
        throw new NothingAppliedError('Not applied: your project has these changes already.')
      }
      const conflicts = await conflictingHunks(sourceRoot, files, (name) =>
        patchFits(runGit, workspace, `--include=${literal(name)}`, path),
      )
      if (conflicts.length > 0) throw new WorkspaceConflictError(conflicts)
      throw refused('Not applied', error)
    }
    const paths = changedPaths(files)
    const open = await openInApps(
      os,
      paths.map((name) => join(sourceRoot, name)),
    ).catch(() => [])
    const kept = keptVersions(folder)
    await kept.clear()
    await kept.keep('before', sourceRoot, paths)
    // After a crash, the saved patch tells whether the changes reached the project.
    await copyFile(path, appliedPatchOf(folder))
    await change('Not applied', workspace, paths, path)
    // The project has the changes now. Without these files, an undo after later edits is refused.
    await kept.keep('after', sourceRoot, paths).catch(async (error) => {
      console.warn('[jarn-background] the applied files could not be kept for an undo:', error)
      await kept.clear()
    })
    const note = openInAppsLine(open, sourceRoot)
    return { openIn: [...new Set(open.map(({ file }) => file))], ...(note && { note }) }
  }

  async function undo(workspace: TaskWorkspace, folder: string): Promise<{ merged: string[] }> {
    const { sourceRoot } = workspace
    const path = appliedPatchOf(folder)
    const patch = await readFile(path)
    if (isBlank(patch)) return { merged: [] }
    const paths = changedPaths(readPatch(patch))
    if (await patchFits(runGit, workspace, '--reverse', path)) {
      await change('Not undone', workspace, paths, '--reverse', path)
      await keptVersions(folder).clear()
      return { merged: [] }
    }
    const { versions, merged } = await threeWayUndo(runGit, sourceRoot, folder, paths)
    await writeAll(sourceRoot, versions)
    await keptVersions(folder).clear()
    return { merged }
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
    settle: locked((workspace, folder, action: 'apply' | 'undo') =>
      settleChange(runGit, workspace, folder, action),
    ),
  }
}
