import { messageOf } from '../../../shared/util/message-of.ts'
import type { GitOptions, RunGit } from '../../desktop/toolchain/git/run-git.ts'

export type DoctorGit = ReturnType<typeof createDoctorGit>

/** Git as the diagnosis and the repairs call it. */
export function createDoctorGit(runGit: RunGit, homeFolder: string) {
  /** Rejects when git fails. */
  const run: RunGit = (cwd, args, options = {}) =>
    runGit(cwd, args, {
      ...options,
      // A project in the home folder never belongs to a repository above it.
      environment: { GIT_CEILING_DIRECTORIES: homeFolder, ...options.environment },
    })
  return {
    run,
    /** Resolves to an empty text when git fails. */
    read: (cwd: string, args: readonly string[], options?: GitOptions) =>
      run(cwd, args, options).catch(() => ''),
  }
}

export const namesIn = (output: string): string[] => output.split('\0').filter(Boolean)
export const linesIn = (output: string): string[] => output.split('\n').filter((line) => line.trim())

/** In a sparse checkout, git stages a file outside of the chosen folders only with this option. */
export async function sparseOption(git: DoctorGit, root: string): Promise<string[]> {
  const isSparse = (await git.read(root, ['config', '--type=bool', 'core.sparseCheckout'])).trim() === 'true'
  return isSparse ? ['--sparse'] : []
}

const EMPTY_REPOSITORY = /^error: '(.+)\/' does not have a commit checked out$/m

/**
 * Stages the whole working tree. Git refuses all of it when a repository without a commit lies inside, so these folders
 * are left out and returned.
 */
export async function stageAll(git: DoctorGit, root: string, options: GitOptions): Promise<string[]> {
  const leftOut: string[] = []
  const sparse = await sparseOption(git, root)
  for (;;)
    try {
      const without = leftOut.map((path) => `:(exclude,top,literal)${path}`)
      await git.run(root, ['add', '-A', ...sparse, '--', ':/', ...without], options)
      return leftOut
    } catch (error) {
      const [, path] = EMPTY_REPOSITORY.exec(messageOf(error)) ?? []
      if (!path || leftOut.includes(path)) throw error
      leftOut.push(path)
    }
}
