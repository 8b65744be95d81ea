import type { ProjectChangeCounts } from '../../shared/coding/live-work.ts'

/** Reads `git diff --numstat -z`. A binary file has no lines, and the names of a renamed one are pieces of their own. */
export function parseTrackedChanges(output: string): ProjectChangeCounts {
  const counts = { files: 0, additions: 0, deletions: 0, binaryFiles: 0 }
  for (const piece of output.split('\0')) {
    const [, added, deleted] = /^(\d+|-)\t(\d+|-)\t/.exec(piece) ?? []
    if (!added || !deleted) continue
    counts.files++
    if (added === '-' || deleted === '-') counts.binaryFiles++
    else {
      counts.additions += Number(added)
      counts.deletions += Number(deleted)
    }
  }
  return counts
}
