import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { asObject } from '../../../shared/util/json.ts'
import { isAgentBranch, isSafeRefName } from './branch-names.ts'
import type { Commit, GitReads, RefRow, WorktreeRow } from './git-reads.ts'
import type { LatestCommit } from './latest-commit.ts'
import { askedName, type GitRootResult, type RootFailure } from './repository-root.ts'

const DAY_MS = 86_400_000
const GIT_RECENT_DAYS = 14
const GIT_ACTIVE_DAYS = 60
const COMMITS = 10
const NAME_MAX = 60

export interface BranchRow extends RefRow {
  /** Made by a coding agent or a bot. */
  agent: boolean
  /** Its commits are in the base branch. */
  merged: boolean
  /** Somebody still works on it. */
  active: boolean
}

/** All fields are optional, and can come from a page. */
export interface GitReadRequest {
  project?: string
  /** The branch whose commits are wanted. */
  ref?: string
  /** Whether the remote branches are wanted. */
  remote?: boolean
  /** Whether the latest commit is wanted, for which the origin is fetched. */
  latest?: boolean
}

export interface GitRepoState {
  ok: true
  projectName: string
  root: string
  via: 'named' | 'work-context'
  /** Empty when no branch is checked out. */
  current: string
  branches: BranchRow[]
  remoteBranches: BranchRow[]
  commits: Commit[]
  changes: { path: string }[]
  upstream: string
  ahead: number
  behind: number
  worktrees: WorktreeRow[]
  /** Git would have run a program that the repository names, so the changes are not known. */
  statusSkipped: boolean
  latest?: LatestCommit
}

interface RepositoryStateDeps {
  os: Pick<OperatingSystem, 'path'>
  reads: GitReads
  findRoot(project: unknown, openFolders: readonly string[]): Promise<GitRootResult>
  latestCommit(root: string): Promise<LatestCommit | null>
  /** Jarn's data folder, which holds its private copies of projects. The user did not make those worktrees. */
  userData: string
  now?(): number
}

/** Whether somebody still works on a branch that is not merged. */
export function isActive({ name, at, upstream, gone }: RefRow, now: number): boolean {
  const days = at ? (now - at) / DAY_MS : Number.POSITIVE_INFINITY
  return (
    !isAgentBranch(name) && (days <= GIT_RECENT_DAYS || (upstream !== '' && !gone && days <= GIT_ACTIVE_DAYS))
  )
}

/** Reads which branches, commits and uncommitted changes a repository has. */
export function createRepositoryState(deps: RepositoryStateDeps) {
  const { os, reads, findRoot, latestCommit, userData, now = Date.now } = deps

  /** The names of the branches that are part of the base branch. */
  async function mergedNames(root: string, local: readonly RefRow[]): Promise<Set<string>> {
    const base = ['main', 'master'].find((name) => local.some((ref) => ref.name === name))
    if (!base) return new Set()
    const bases = [base, `origin/${base}`]
    const merged = new Set((await Promise.all(bases.map((name) => reads.mergedInto(root, name)))).flat())
    for (const name of bases) merged.delete(name)
    return merged
  }

  return async (
    given: GitReadRequest,
    openFolders: readonly string[],
  ): Promise<GitRepoState | RootFailure> => {
    const { project, ref, remote, latest } = asObject(given) ?? {}
    if (askedName(project).length > NAME_MAX || (ref && !isSafeRefName(ref)))
      return { ok: false, reason: 'bad-request', line: 'I could not read that branch name.' }
    const found = await findRoot(project, openFolders)
    if (!found.ok) return found
    const { root, via, asked } = found
    const projectName = os.path.basename(root)
    const [current, local, remotes, changes, counts, worktrees, commits] = await Promise.all([
      reads.currentBranch(root),
      reads.branches(root, 'local'),
      remote ? reads.branches(root, 'remote') : null,
      reads.changes(root),
      reads.aheadBehind(root),
      reads.worktrees(root),
      reads.log(root, COMMITS, isSafeRefName(ref) ? ref : undefined),
    ])
    if (!local && !commits && !changes)
      return {
        ok: false,
        reason: 'git-failed',
        line: `I couldn't read git in ${projectName} just now.`,
        ...(asked && { query: asked }),
      }
    const [merged, newest] = await Promise.all([
      mergedNames(root, local ?? []),
      latest ? latestCommit(root) : null,
    ])
    const time = now()
    const branchOf = (each: RefRow): BranchRow => {
      const isMerged = !each.current && merged.has(each.name)
      return {
        ...each,
        agent: isAgentBranch(each.name),
        merged: isMerged,
        active: !isMerged && isActive(each, time),
      }
    }
    const upstream = local?.find(({ name }) => name === current)?.upstream ?? ''
    return {
      ok: true,
      projectName,
      root,
      via,
      current: current ?? '',
      branches: (local ?? []).map(branchOf),
      remoteBranches: (remotes ?? []).map(branchOf),
      commits: commits ?? [],
      changes: Array.isArray(changes) ? changes : [],
      upstream,
      ...(upstream ? counts : { ahead: 0, behind: 0 }),
      worktrees: worktrees.filter(({ path }) => !path.startsWith(userData + os.path.sep)),
      statusSkipped: changes === 'skipped',
      ...(newest && { latest: newest }),
    }
  }
}
