import './ipc.ts'

export interface SinceCommit {
  sha: string
  subject: string
  /** In milliseconds; 0 when it is unknown. */
  at: number
  /** How many files it changed. */
  files: number
  insertions: number
  deletions: number
  /** Who wrote it, when that was not the user. */
  otherAuthor?: string
}

/** What has happened in a project's repository since a commit. */
export interface GitSince {
  /** The folder is in a repository. */
  ok: boolean
  /** The short id of the current commit; empty when there is none. */
  head: string
  /** Empty when no branch is checked out. */
  branch: string
  /** How many files have uncommitted changes; 0 when they could not be read. */
  dirtyFiles: number
  /** The uncommitted changes could not be read. */
  statusFailed?: true
  /** It has the address of another copy of the repository. */
  hasRemote?: true
  /** Git knows the user's name or address. Otherwise, every commit counts as theirs. */
  knowsUser?: true
  /** The given commit is none of this repository. */
  unknownBase: boolean
  /** How many commits there are after the given one. */
  ahead: number
  /** The newest first: those after the given commit, or else the latest. */
  commits: SinceCommit[]
  /** The paths that these commits changed. */
  changedFiles: string[]
}

/** A question about a project's repository. */
export interface RepositoryQuestion {
  kind: 'latest' | 'commits' | 'branches' | 'status' | 'sync' | 'worktrees'
  /** Its name; empty for the project that the user works in. */
  project: string
  /** The branch whose commits are asked for. */
  ref?: string
}

export interface RepositoryAnswer {
  ok: boolean
  text: string
  say: string
}

/** A question about the pull requests of a project on GitHub. */
export interface GhReadAsk {
  kind: 'pr-list' | 'pr-status'
  /** "owner/name"; without it, `project` says which repository is meant. */
  repo?: string
  /** Its name; empty for the project that the user works in. */
  project: string
  number?: number
  /** Whether the pull request is ready to merge is asked. */
  ready: boolean
  author?: '@me'
  state?: 'open' | 'closed' | 'all'
}

export interface PullRequestAnswer extends RepositoryAnswer {
  /** The repository and the numbers of the pull requests that it is about. */
  repo?: string
  numbers: number[]
}

declare module './ipc.ts' {
  interface BackgroundOps {
    /** Null when no such project is known. */
    'jarn:projects:gitAnswer': (question: RepositoryQuestion) => RepositoryAnswer | null
    /** Null when no such repository is known, or when GitHub's command-line tool can't be used. */
    'jarn:projects:pullRequests': (ask: GhReadAsk) => PullRequestAnswer | null
    'jarn:projects:gitSince': (folder: string, commit?: string | null) => GitSince
  }
}
