import type { WorkspaceContract } from '../../../../shared/tasks/task.ts'

export type SkippedEntry = Required<NonNullable<WorkspaceContract['skipped']>[number]>

const ENTRIES_MAX = 10_000
/** Git copies a repository's files much faster. More than these take too long all the same. */
export const REPOSITORY_FILES_MAX = 50_000
const BYTES_MAX = 100_000_000
const UNTRACKED_FILE_LIMIT = 20_000_000
const SKIPPED_LISTED = 20

const TOO_MANY =
  'This folder has more than 10,000 files, too many for a private copy. Choose the project subfolder the task is about.'

/** Limits what is copied beside the files that git knows. */
export class CopyBudget {
  readonly skipped: SkippedEntry[] = []
  #entries = 0
  #bytes = 0

  get isFull(): boolean {
    return this.#entries >= ENTRIES_MAX
  }

  countEntry(): void {
    if (this.isFull) throw new Error(TOO_MANY)
    this.#entries++
  }

  /** Whether the file is to be copied. `path` is relative to the copied folder, with "/" as separator. */
  takesFile(path: string, bytes: number): boolean {
    if (bytes > UNTRACKED_FILE_LIMIT) return this.skip(path, bytes, 'too-large')
    if (this.#bytes + bytes > BYTES_MAX) return this.skip(path, bytes, 'budget')
    this.countEntry()
    this.#bytes += bytes
    return true
  }

  skip(path: string, bytes: number, reason: SkippedEntry['reason']): false {
    this.skipped.push({ path, bytes, reason })
    return false
  }
}

/** One row for each entry of the top folder, the largest first. */
export function groupSkipped(rows: readonly SkippedEntry[]): SkippedEntry[] {
  const groups = new Map<string, SkippedEntry>()
  for (const { path, bytes, reason } of rows) {
    const name = path.includes('/') ? path.slice(0, path.indexOf('/') + 1) : path
    const group = groups.get(name)
    if (!group) groups.set(name, { path: name, bytes, reason })
    else {
      group.bytes += bytes
      if (reason === 'budget') group.reason = reason
    }
  }
  return [...groups.values()].sort((a, b) => b.bytes - a.bytes).slice(0, SKIPPED_LISTED)
}
