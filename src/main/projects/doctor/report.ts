export type RepoOperation = 'merge' | 'rebase' | 'cherry-pick' | 'revert'
export type OriginTool = 'lovable' | 'bolt' | 'replit' | 'cursor' | 'v0'

export interface RepoIssue {
  code: string
  severity: 'blocker' | 'warn' | 'info'
  /** Whole sentences for the user. */
  message: string
}

export interface RepoRemote {
  name: string
  /** Without a user name or password. */
  url: string
}

/** What state a project's version history is in. */
export interface RepoReport {
  /** Empty when the path was refused. */
  path: string
  /** The top folder of the work tree; empty without a repository. */
  root: string
  gitInstalled: boolean
  gitVersion: string
  isRepo: boolean
  /** Why git can't open a repository that is there, as a sentence for the user; empty when it can, or there is none. */
  unreadable: string
  /** HEAD has no commit yet. */
  unborn: boolean
  detachedHead: boolean
  /** Empty when HEAD is detached. */
  branch: string
  /** Such as "origin/main"; empty when there is none. */
  upstream: string
  hasRemote: boolean
  remotes: RepoRemote[]
  behind: number
  ahead: number
  stagedCount: number
  dirtyCount: number
  untrackedCount: number
  /** Relative to the root. */
  conflictFiles: string[]
  inProgress: RepoOperation | null
  stashCount: number
  trackedSecrets: string[]
  missingGitignore: boolean
  originTool: OriginTool | null
  packageManager: 'pnpm' | 'yarn' | 'bun' | 'npm' | ''
  /** A setting of the repository that would make git start another program, so that the changes are unknown. */
  riskySetting: string
  problems: RepoIssue[]
  /** No problem is a blocker or a warning. */
  healthy: boolean
}

export const emptyReport = (path: string): RepoReport => ({
  path,
  root: '',
  gitInstalled: false,
  gitVersion: '',
  isRepo: false,
  unreadable: '',
  unborn: false,
  detachedHead: false,
  branch: '',
  upstream: '',
  hasRemote: false,
  remotes: [],
  behind: 0,
  ahead: 0,
  stagedCount: 0,
  dirtyCount: 0,
  untrackedCount: 0,
  conflictFiles: [],
  inProgress: null,
  stashCount: 0,
  trackedSecrets: [],
  missingGitignore: false,
  originTool: null,
  packageManager: '',
  riskySetting: '',
  problems: [],
  healthy: false,
})
