/*
 * Turns git's record of the latest commit into a snapshot, and its subject into a sentence to be
 * spoken. The caller runs `SNAPSHOT` and hands the output to `gitSnapshot`, which passes subject,
 * author, branch and paths through `redact`.
 */
import { type FileChange, parseFileChanges } from './file-changes.ts'
import { spokenSubject } from './latest-commit-lines.ts'

/** Hides secrets in a text. */
type Redact = (text: string) => string

export interface CommitSnapshot {
  hash: string
  subject: string
  authorName: string
  date: string
  branch: string
  /** The first of the changed files. */
  files: FileChange[]
  /**
   * Counts every changed file, as do the sums below, even when `files` is cut short.
   */
  totalFiles: number
  additions: number
  deletions: number
  binaryFiles: number
}

const FILES_LISTED = 8
const HASH = /^[\da-f]{40,64}$/

/** Prints the record of a commit that `gitSnapshot` reads. */
export const SNAPSHOT = ['log', '-1', '-z', '--numstat', '--format=%H%x00%s%x00%an%x00%ad%x00']

export function gitSnapshot(output: string, branch: string, redact: Redact): CommitSnapshot {
  // The first four fields are the commit's own; all after them belong to the file statistics.
  const [hash = '', subject = '', authorName = '', date = '', ...rest] = output.split('\0')
  // An empty subject or author is accepted, but no commit lacks a hash or a date.
  if (!HASH.test(hash) || !date) throw new Error('Git returned invalid commit metadata.')
  const snapshot: CommitSnapshot = {
    hash,
    subject: redact(subject),
    authorName: redact(authorName),
    date,
    branch: redact(branch),
    files: [],
    totalFiles: 0,
    additions: 0,
    deletions: 0,
    binaryFiles: 0,
  }
  for (const { path, previousPath, additions, deletions } of parseFileChanges(rest)) {
    snapshot.totalFiles++
    snapshot.additions += additions ?? 0
    snapshot.deletions += deletions ?? 0
    // Null counts mark a file without lines, which adds 0 to both sums.
    if (additions === null || deletions === null) snapshot.binaryFiles++
    if (snapshot.files.length < FILES_LISTED)
      snapshot.files.push({
        path: redact(path),
        ...(previousPath && { previousPath: redact(previousPath) }),
        additions,
        deletions,
      })
  }
  return snapshot
}

const SPOKEN_MAX = 150

/** One spoken sentence about the last commit. */
export function spokenCommit(subject: string): string {
  const text = spokenSubject(subject)
  if (!text) return 'There is a commit, but it has no subject.'
  // Keeps 147 characters and drops the last, perhaps broken, word with the space before it. A text
  // without spaces keeps all 147, so with the ellipsis the result has at most 148.
  const cut = text.length > SPOKEN_MAX ? `${text.slice(0, SPOKEN_MAX - 3).replace(/\s+\S*$/, '')}…` : text
  return `The last commit was “${cut}”.`
}
