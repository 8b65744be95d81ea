import { copyFile, readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { GitError, type RunGit } from '../../../desktop/toolchain/git/run-git.ts'
import type { TaskWorkspace } from '../../contract/project-copies.ts'
import { changedPaths, readPatch } from '../patch/read-patch.ts'
import type { Patches } from '../patch/write-patch.ts'
import type { WithLock } from '../project-lock.ts'
import { NothingAppliedError, WorkspaceConflictError } from '../refusals.ts'
import { requireProject } from '../relocate.ts'
import { conflictingFiles } from './conflicts.ts'
import { keptVersions, readVersion, type Version, writeAll } from './kept-versions.ts'
import { mergedVersions } from './merged-versions.ts'
import { openInApps, openInAppsLine } from './open-in-apps.ts'

const APPLY_TIMEOUT_MS = 60_000
const MESSAGE_MAX = 2000

interface ApplyDeps {
  os: Pick<OperatingSystem, 'name' | 'run'>
  runGit: RunGit
  patches: Patches
  withLock: WithLock
}

export const appliedPatchOf = (folder: string): string => join(folder, 'applied.patch')

const isBlank = (patch: Buffer): boolean => patch.toString('latin1').trim() === ''

type Project = Pick<TaskWorkspace, 'sourceRoot' | 'contract'>

/** Runs `git apply` in a project, which need not be a repository. */
const gitApply = (runGit: RunGit, { sourceRoot, contract }: Project, ...args: string[]): Promise<string> =>
  runGit(sourceRoot, ['apply', ...args], {
    timeoutMs: APPLY_TIMEOUT_MS,
    withoutFilters: true,
    // The copy of a plain folder keeps line ends as they are.
    ...(contract?.kind === 'folder' && { settings: { 'core.autocrlf': 'false' } }),
    // In a folder of some other repository, git would leave files out without a word.
    environment: { GIT_CEILING_DIRECTORIES: dirname(sourceRoot) },
  })

/** Whether the patch fits. Rejects when that could not be checked. */
export async function patchFits(runGit: RunGit, project: Project, ...args: string[]): Promise<boolean> {
  try {
    await gitApply(runGit, project, '--check', ...args)
    return true
  } catch (error) {
    if (error instanceof GitError) return false
    throw error
  }
}

const refused = (refusal: string, error: unknown): NothingAppliedError =>
  new NothingAppliedError(`${refusal}: ${messageOf(error)}`.slice(0, MESSAGE_MAX), { cause: error })

/** In `--include`, the name is a pattern. */
const literal = (path: string): string => path.replace(/[\\*?[\]]/g, '\\$&')

/** Brings a task's changes into the user's project, and takes them out again. A refusal leaves the project as it was. */
export function createApply({ os, runGit, patches, withLock }: ApplyDeps) {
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

  async function apply(workspace: TaskWorkspace, folder: string) {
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
      const conflicts = await conflictingFiles(sourceRoot, files, (name) =>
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
      return { merged: [] }
    }
    const { versions, merged } = await mergedVersions(runGit, sourceRoot, folder, paths)
    await writeAll(sourceRoot, versions)
    return { merged }
  }

  const locked =
    <Result>(work: (workspace: TaskWorkspace, folder: string) => Promise<Result>) =>
    async (workspace: TaskWorkspace, folder: string): Promise<Result> => {
      const project = await requireProject(workspace)
      return withLock(project, () => work(workspace, folder))
    }

  return { apply: locked(apply), undo: locked(undo) }
}

/**
 * Whether the last applied patch is in the project, for an apply or undo that was cut off. Rejects when the project
 * can't tell.
 */
export async function isApplied(
  runGit: RunGit,
  workspace: Project,
  folder: string,
  action: 'apply' | 'undo',
): Promise<boolean> {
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
  if (forward !== reverse) return reverse
  throw new Error(
    'The project has changed since this patch. Compare the saved patch with the project before resolving the interrupted action.',
  )
}
