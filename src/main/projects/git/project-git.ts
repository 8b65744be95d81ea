import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { RepositoryAnswer, RepositoryQuestion } from '../../../shared/ipc/project-git.ts'
import { createFetchOrigin } from '../../desktop/toolchain/git/fetch-origin.ts'
import type { RunGit } from '../../desktop/toolchain/git/run-git.ts'
import type { GuardedFolders } from '../../safety/blocked-folders/guarded-folders.ts'
import { githubSlug } from '../../world/readers/projects/git-info.ts'
import { projectSecretMask } from '../files/project-secrets.ts'
import { createChangesSince } from './changes-since.ts'
import { createGitReads } from './git-reads.ts'
import { type CommitSnapshot, gitSnapshot, SNAPSHOT } from './last-commit.ts'
import { createLatestCommit, type LatestCommit } from './latest-commit.ts'
import { repositoryAnswer } from './repository-answer.ts'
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
  /** The guarded folders that may be read without a question of the user. */
  opened: Pick<GuardedFolders, 'folderOf' | 'isGranted'>
}

/** All reads of the user's repositories. */
export function createProjectGit({ runGit, env, userData, opened, ...deps }: ProjectGitDeps) {
  const { os } = deps
  const reads = createGitReads(runGit, os.homeFolder)
  const findRoot = createRepositoryRoot({ ...deps, reads })
  const latestCommit = createLatestCommit({ reads, fetchOrigin: createFetchOrigin(runGit, env) })
  const { readChanges, getGitSince } = createChangesSince({ ...deps, guarded: opened, runGit })

  const readState = createRepositoryState({ os, reads, findRoot, latestCommit, userData })

  /** The files that a commit changed; null when it can't be read. */
  async function snapshotOf(root: string, { sha, branch }: LatestCommit): Promise<CommitSnapshot | null> {
    try {
      return gitSnapshot(await runGit(root, [...SNAPSHOT, sha, '--']), branch, projectSecretMask(root))
    } catch {
      return null
    }
  }

  return {
    reads,
    /** Finds the repository that a project's name means, or the one that the user is working in. */
    findRoot,
    readState,
    snapshotOf,
    readChanges,
    getGitSince,

    /** Answers a question of the user. Null when no such project is known. */
    async answer(
      question: RepositoryQuestion,
      openFolders: readonly string[],
    ): Promise<RepositoryAnswer | null> {
      const { kind, project, ref } = question
      const state = await readState({ project, ref, latest: kind === 'latest' }, openFolders)
      if (!state.ok) {
        const isUnknown = ['not-found', 'no-project', 'bad-request'].includes(state.reason)
        return isUnknown ? null : { ok: false, text: state.line, say: state.line }
      }
      const snapshot = state.latest ? await snapshotOf(state.root, state.latest) : null
      return { ok: true, ...repositoryAnswer(question, state, snapshot, Date.now()) }
    },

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
