/*
 * Walks the disk breadth-first from the given roots, and reports each folder that has a ".git"
 * entry. Every folder passes isReadable before it is queued, and a refusal for want of a grant
 * leaves its guard in a set that lasts for one search. The request line is built from that set, so
 * ask for it after the walk. Depth, number of folders and time each bound the walk, which returns
 * what it has found when a bound is reached.
 */
import type { Dirent } from 'node:fs'
import { readdir } from 'node:fs/promises'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { GuardedFolders } from '../../safety/blocked-folders/guarded-folders.ts'
import { validateProjectPath } from '../doctor/project-path.ts'
import { SKIP_DIRS } from './find-projects.ts'

const DEPTH_MAX = 3
const FOLDERS_MAX = 4000
const BUDGET_MS = 2500

interface SearchDeps {
  os: Pick<OperatingSystem, 'name' | 'path'>
  guarded: GuardedFolders
  isBlockedPath(path: string): boolean
  /** The folders to search. */
  roots(): readonly string[]
  budgetMs?: number
}

interface FoundRepository {
  folder: string
  /** The names in its ".git"; null for a worktree, whose state lies elsewhere. */
  state: string[] | null
}

export type RepositorySearch = ReturnType<typeof createRepositorySearch>

/** Finds git repositories on the disk. Each call begins a search, which remembers the folders that were closed to it. */
export function createRepositorySearch(deps: SearchDeps) {
  const { os, guarded, isBlockedPath, roots, budgetMs = BUDGET_MS } = deps
  const { path } = os

  return () => {
    const closed = new Set<string>()

    async function isReadable(folder: string): Promise<boolean> {
      // An invalid or blocked path is refused without a note, so accessLine asks only for folders
      // that a grant would open.
      if (!validateProjectPath(os, folder) || isBlockedPath(folder)) return false
      const guard = guarded.folderOf(folder)
      if (!guard || (await guarded.isGranted(guard))) return true
      closed.add(guard)
      return false
    }

    return {
      isReadable,
      /** Asks for access to the closed folders. Empty when there were none. */
      accessLine: (): string => (closed.size > 0 ? guarded.requestLine([...closed]) : ''),

      async repositories(): Promise<FoundRepository[]> {
        const found: FoundRepository[] = []
        const queue: { folder: string; depth: number }[] = []
        for (const folder of new Set(roots())) if (await isReadable(folder)) queue.push({ folder, depth: 0 })
        // The time is checked between folders, so one slow read can overrun the budget.
        const deadline = Date.now() + budgetMs
        for (let at = 0; at < queue.length && at < FOLDERS_MAX && Date.now() < deadline; at++) {
          const { folder, depth } = queue[at]!
          const rows = await readdir(folder, { withFileTypes: true }).catch((): Dirent[] => [])
          const own = rows.find(({ name }) => name === '.git')
          if (own) {
            // In a worktree ".git" is a file, which gives null. A ".git" folder that can't be read
            // gives an empty list.
            const state = own.isDirectory() ? await readdir(path.join(folder, '.git')).catch(() => []) : null
            found.push({ folder, state })
            continue
          }
          // Folders at depth 3 are still checked for ".git", but their subfolders aren't queued.
          if (depth === DEPTH_MAX) continue
          for (const row of rows) {
            // A symbolic link doesn't count as a directory here, so links can't lead the walk in
            // circles.
            if (!row.isDirectory() || row.name.startsWith('.') || SKIP_DIRS.has(row.name)) continue
            const inner = path.join(folder, row.name)
            if (await isReadable(inner)) queue.push({ folder: inner, depth: depth + 1 })
          }
        }
        return found
      },
    }
  }
}
