import { basename, join } from 'node:path'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { isAgentBranch } from '../../../projects/git/branch-names.ts'
import type { GitReads, RefRow } from '../../../projects/git/git-reads.ts'
import { isActive } from '../../../projects/git/repository-state.ts'
import { isDir } from '../../../storage/read-files.ts'
import type { RepoIdentity } from './repo-identity.ts'

export const DAY_MS = 86_400_000
const PLAN_DAY_ACTIVE_DAYS = 14
/** Work that was left behind is forgotten after this time. */
const UNFINISHED_DAYS = 60
const BRANCHES_MAX = 5
const CHECKOUTS_MAX = 6

/** A repository that may belong into the plan. */
export interface FoundRepository extends Omit<RepoIdentity, 'mainRoot'> {
  root: string
  /** The user has one of its folders open. */
  inWorkContext: boolean
}

/** A project as the plan for the day sees it. */
export interface ProjectSummary extends Pick<FoundRepository, 'root' | 'repoSlug' | 'inWorkContext'> {
  /** "path:" and the root folder. */
  projectId: string
  projectName: string
  /** Empty when no branch is checked out. */
  branch: string
  /** On any of the user's own branches; 0 when there is none. */
  lastCommitAt: number
  /** The subject of the current branch's latest commit. */
  lastSubject: string
  changedFiles: number
  /** The changes are not known: there are too many, or git would have run a program that the repository names. */
  statusSkipped: boolean
  /** Empty without one. */
  upstream: string
  ahead: number
  behind: number
  /** The user's other unfinished branches. */
  activeBranches: string[]
  /** The user's other worktrees. */
  otherCheckouts: { name: string; branch: string }[]
}

/** A branch that holds no one piece of work. */
export const isLongLivedBranch = (name: string): boolean =>
  /^(?:main|master|trunk|develop|dev|staging|production|gh-pages|release(?:[-/].*)?)$/i.test(name)

/** A checkout that a coding agent made for its own work lies in a hidden folder. */
export const isAgentCheckout = (folder: string): boolean =>
  /[\\/]\.[^\\/]+[\\/](?:.+[\\/])?worktrees[\\/]/.test(folder)

/** Reads a project with few processes, because a plan reads many. Null when git fails. */
export async function summarizeRepo(
  reads: Pick<GitReads, 'branches' | 'changes' | 'mergedInto' | 'worktrees'>,
  { root, repoSlug, commonDir, inWorkContext }: FoundRepository,
  now: number,
): Promise<ProjectSummary | null> {
  const hasWorktrees = await isDir(join(commonDir, 'worktrees'))
  const [refs, changes, worktrees] = await Promise.all([
    reads.branches(root, 'local'),
    reads.changes(root),
    hasWorktrees ? reads.worktrees(root) : [],
  ])
  if (!refs) return null

  const own = refs.filter(({ name }) => !isAgentBranch(name))
  const otherCheckouts = worktrees.filter(
    // One on no branch is a copy that a tool works in.
    ({ path, branch }) => path !== root && branch && !isAgentCheckout(path) && !isAgentBranch(branch),
  )
  const elsewhere = otherCheckouts.map(({ branch }) => branch)
  const isUnfinished = (ref: RefRow) =>
    !ref.current && !isLongLivedBranch(ref.name) && !elsewhere.includes(ref.name) && isActive(ref, now)
  const unfinished = own.filter(isUnfinished).map(({ name }) => name)
  const base = refs.find(({ name }) => name === 'main' || name === 'master')?.name
  const merged = unfinished.length > 0 && base ? await reads.mergedInto(root, base) : []

  const current = refs.find((ref) => ref.current)
  return {
    projectId: `path:${root}`,
    projectName: oneLine(basename(root)),
    root,
    repoSlug,
    inWorkContext,
    branch: current?.name ?? '',
    upstream: current?.upstream ?? '',
    ahead: current?.ahead ?? 0,
    behind: current?.behind ?? 0,
    lastSubject: current?.subject ?? '',
    lastCommitAt: Math.max(0, ...own.map(({ at }) => at), current?.at ?? 0),
    changedFiles: Array.isArray(changes) ? changes.length : 0,
    statusSkipped: !Array.isArray(changes),
    activeBranches: unfinished.filter((name) => !merged.includes(name)).slice(0, BRANCHES_MAX),
    otherCheckouts: otherCheckouts
      .slice(0, CHECKOUTS_MAX)
      .map(({ path, branch }) => ({ name: basename(path), branch })),
  }
}

/** Whether the project belongs into a plan: the user works on it, or has left something unfinished not long ago. */
export function isActiveProject(project: ProjectSummary, now: number): boolean {
  const days = (now - project.lastCommitAt) / DAY_MS
  const isUnfinished = project.ahead > 0 || project.changedFiles > 0
  return project.inWorkContext || days <= PLAN_DAY_ACTIVE_DAYS || (isUnfinished && days <= UNFINISHED_DAYS)
}
