import { dirname, join } from 'node:path'
import { GitError, type RunGit } from '../../../desktop/toolchain/git/run-git.ts'
import type { TaskWorkspace } from '../../contract/project-copies.ts'

const APPLY_TIMEOUT_MS = 60_000

export const appliedPatchOf = (folder: string): string => join(folder, 'applied.patch')

export const isBlank = (patch: Buffer): boolean => patch.toString('latin1').trim() === ''

export type Project = Pick<TaskWorkspace, 'sourceRoot' | 'contract'>

/** Runs `git apply` in a project, which need not be a repository. */
export const gitApply = (
  runGit: RunGit,
  { sourceRoot, contract }: Project,
  ...args: string[]
): Promise<string> =>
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

/** In `--include`, the name is a pattern. */
export const literal = (path: string): string => path.replace(/[\\*?[\]]/g, '\\$&')
