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

declare module './ipc.ts' {
  interface BackgroundOps {
    /** Null when no such project is known. */
    'jarn:projects:gitAnswer': (question: RepositoryQuestion) => RepositoryAnswer | null
    'jarn:projects:gitSince': (folder: string, commit?: string | null) => GitSince
  }
}
