import { basename } from 'node:path'
import { isAgentBranch } from '../../../projects/git/branch-names.ts'
import type { RepositoryState } from '../../../projects/git/repository-state.ts'

export const DAY_MS = 86_400_000
const ACTIVE_DAYS = 14
/** Work that was left behind is forgotten after this time. */
const UNFINISHED_DAYS = 60
const COMMITS_MAX = 6
const BRANCHES_MAX = 5
const CHECKOUTS_MAX = 6

/** A project as the plan for the day sees it. */
export interface ProjectSummary {
  /** "path:" and the root folder. */
  projectId: string
  projectName: string
  root: string
  /** "owner/name" on GitHub, or empty. */
  repoSlug: string
  /** Empty when no branch is checked out. */
  branch: string
  /** On any of the user's own branches; 0 when there is none. */
  lastCommitAt: number
  /** Of the current branch, the newest first. */
  recentCommits: { subject: string; at: number }[]
  changedFiles: number
  /** Git would have run a program that the repository names, so the changes are not known. */
  statusSkipped: boolean
  /** Empty without one. */
  upstream: string
  ahead: number
  behind: number
  /** The user's other unfinished branches. */
  activeBranches: string[]
  /** The user's other worktrees. */
  otherCheckouts: { name: string; branch: string }[]
  /** The user has one of its folders open. */
  inWorkContext: boolean
}

/** A branch that holds no one piece of work. */
export const isLongLivedBranch = (name: string): boolean =>
  /^(?:main|master|trunk|develop|dev|staging|production|gh-pages|release(?:[-/].*)?)$/i.test(name)

/** A checkout that a coding agent made for its own work lies in a hidden folder. */
export const isAgentCheckout = (folder: string): boolean =>
  /[\\/]\.[^\\/]+[\\/](?:.+[\\/])?worktrees[\\/]/.test(folder)

export function summarizeRepo(
  state: RepositoryState,
  { inWorkContext, repoSlug }: { inWorkContext: boolean; repoSlug: string },
  now: number,
): ProjectSummary {
  const { root, projectName, current, commits, changes, worktrees } = state
  const own = state.branches.filter(({ agent }) => !agent)
  const otherCheckouts = worktrees.filter(
    ({ path, branch }) =>
      path !== root && !path.endsWith('.git') && !isAgentCheckout(path) && !isAgentBranch(branch),
  )
  const elsewhere = new Set(otherCheckouts.map(({ branch }) => branch))
  return {
    projectId: `path:${root}`,
    projectName,
    root,
    repoSlug,
    branch: current,
    lastCommitAt: Math.max(0, ...[...own, ...commits].map(({ at }) => at)),
    recentCommits: commits
      .filter(({ at }) => now - at <= ACTIVE_DAYS * DAY_MS)
      .slice(0, COMMITS_MAX)
      .map(({ subject, at }) => ({ subject, at })),
    changedFiles: changes.length,
    statusSkipped: state.statusSkipped,
    upstream: state.upstream,
    ahead: state.ahead,
    behind: state.behind,
    activeBranches: own
      .filter(({ active, merged, name }) => active && !merged && name !== current && !elsewhere.has(name))
      .map(({ name }) => name)
      .filter((name) => !isLongLivedBranch(name))
      .slice(0, BRANCHES_MAX),
    otherCheckouts: otherCheckouts
      .slice(0, CHECKOUTS_MAX)
      .map(({ path, branch }) => ({ name: basename(path), branch })),
    inWorkContext,
  }
}

/** Whether the project belongs into a plan: the user works on it, or has left something unfinished not long ago. */
export function isActiveProject(project: ProjectSummary, now: number): boolean {
  const days = (now - project.lastCommitAt) / DAY_MS
  const isUnfinished = project.ahead > 0 || project.changedFiles > 0
  return project.inWorkContext || days <= ACTIVE_DAYS || (isUnfinished && days <= UNFINISHED_DAYS)
}
