export interface FileChange {
  path: string
  previousPath?: string
  /** Null for a file without lines. */
  additions: number | null
  deletions: number | null
}

const STATISTICS = /^\n?(\d+|-)\t(\d+|-)\t(.*)$/s

/** Reads the numbers of each file from the fields that `--numstat -z` prints. Throws when they are damaged. */
export function parseFileChanges(fields: readonly string[]): FileChange[] {
  const changes: FileChange[] = []
  for (let at = 0; at < fields.length; at++) {
    if (!fields[at]) continue
    const match = STATISTICS.exec(fields[at]!)
    if (!match) throw new Error('Git returned invalid file statistics.')
    const [additions = null, deletions = null] = [match[1]!, match[2]!].map((count) =>
      count === '-' ? null : Number(count),
    )
    if (match[3]) {
      changes.push({ path: match[3], additions, deletions })
      continue
    }
    const [previousPath, path] = [fields[++at], fields[++at]]
    if (!previousPath || !path) throw new Error('Git returned an incomplete rename.')
    changes.push({ path, previousPath, additions, deletions })
  }
  return changes
}
