import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { createFetchOrigin } from '../../desktop/toolchain/git/fetch-origin.ts'
import type { RunGit } from '../../desktop/toolchain/git/run-git.ts'
import { githubSlug } from '../../world/readers/projects/git-info.ts'
import { createChangesSince } from './changes-since.ts'
import { createGitReads } from './git-reads.ts'
import { createLatestCommit } from './latest-commit.ts'
import { createRepositoryRoot, type RepositoryRootDeps } from './repository-root.ts'
import { createRepositoryState } from './repository-state.ts'

const COMMIT_ID = /^[\da-f]{4,64}$/i
const DAY = /^\d{4}-\d\d-\d\d$/

interface ProjectGitDeps extends Omit<RepositoryRootDeps, 'reads' | 'os'> {
  os: Pick<OperatingSystem, 'name' | 'path' | 'homeFolder'>
  runGit: RunGit
  /** Jarn's own environment: its SSH agent signs the user in. */
  env: NodeJS.ProcessEnv
  userData: string
}

export type ProjectGit = ReturnType<typeof createProjectGit>

/** All reads of the user's repositories. */
export function createProjectGit({ runGit, env, userData, ...deps }: ProjectGitDeps) {
  const { os } = deps
  const reads = createGitReads(runGit, os.homeFolder)
  const findRoot = createRepositoryRoot({ ...deps, reads })
  const latestCommit = createLatestCommit({ reads, fetchOrigin: createFetchOrigin(runGit, env) })
  const { readChanges, getGitSince } = createChangesSince({ ...deps, runGit })

  return {
    /** Finds the repository that a project's name means, or the one that the user is working in. */
    findRoot,
    readState: createRepositoryState({ os, reads, findRoot, latestCommit, userData }),
    readChanges,
    getGitSince,

    /** The commit that an id or a date means: empty when none is older, and null when it means neither. */
    async commitAt(root: string, since: string): Promise<string | null> {
      if (!since) return ''
      const commit = COMMIT_ID.test(since) ? await reads.commitOf(root, since) : null
      // Without an hour, JavaScript would take the day in Greenwich.
      const time = new Date(DAY.test(since) ? `${since}T00:00` : since)
      return commit ?? (Number.isNaN(time.getTime()) ? null : reads.commitBefore(root, time))
    },

    /** "owner/name" of the repository on GitHub. */
    githubRepo: async (root: string) => githubSlug((await reads.originAddress(root)) ?? undefined),
  }
}
