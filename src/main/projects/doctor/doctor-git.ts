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
