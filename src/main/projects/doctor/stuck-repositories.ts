import type { Dirent } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { GuardedFolders } from '../../safety/blocked-folders/guarded-folders.ts'
import { SKIP_DIRS } from '../registry/find-projects.ts'
import { unmergedFiles } from './conflicts/unmerged-files.ts'
import { OPERATION_FILES } from './diagnose.ts'
import type { DoctorGit } from './doctor-git.ts'
import { validateProjectPath } from './project-path.ts'

const HINTS_MAX = 20
const DEPTH_MAX = 3
const FOLDERS_MAX = 4000
const BUDGET_MS = 2500
const GIT_TIMEOUT_MS = 1500

export interface StuckRepo {
  root: string
  conflictFiles: string[]
  /** When its merge or rebase stopped; null when that is unknown. */
  since: number | null
}

export interface ConflictScanResult {
  repositories: StuckRepo[]
  /** Asks for access to the folders that could not be searched. Empty when something was found. */
  accessLine: string
}

interface ScanDeps {
  os: Pick<OperatingSystem, 'name' | 'path'>
  git: DoctorGit
  guarded: GuardedFolders
  isBlockedPath(path: string): boolean
  /** The folders to search when no hint is stuck. */
  roots(): readonly string[]
  budgetMs?: number
}

/** Finds the repositories whose merge or rebase stopped at a conflict: among the hints, or else on the disk. */
export function createConflictScan(deps: ScanDeps) {
  const { os, git, guarded, isBlockedPath, roots, budgetMs = BUDGET_MS } = deps
  const { path } = os

  return async (hints: readonly string[]): Promise<ConflictScanResult> => {
    const closed = new Set<string>()
    const seen = new Set<string>()

    async function isReadable(folder: string): Promise<boolean> {
      if (!validateProjectPath(os, folder) || isBlockedPath(folder)) return false
      const guard = guarded.folderOf(folder)
      if (!guard || (await guarded.isGranted(guard))) return true
      closed.add(guard)
      return false
    }

    async function stuck(folder: string): Promise<StuckRepo | null> {
      const read = ['rev-parse', '--path-format=absolute', '--show-toplevel', '--git-dir']
      const [top, gitFolder] = (await git.read(folder, read, { timeoutMs: GIT_TIMEOUT_MS }))
        .trim()
        .split('\n')
      if (!top || !gitFolder || seen.has(top)) return null
      seen.add(top)
      const files = await unmergedFiles(git, top).catch(() => null)
      if (!files?.size) return null
      const times = await Promise.all(
        OPERATION_FILES.map((name) =>
          stat(path.join(gitFolder, name)).then(
            ({ mtimeMs }) => mtimeMs,
            () => 0,
          ),
        ),
      )
      return {
        root: path.normalize(top),
        conflictFiles: [...files.keys()],
        since: Math.max(...times) || null,
      }
    }

    const found: StuckRepo[] = []
    for (const hint of hints.slice(0, HINTS_MAX)) {
      const repository = (await isReadable(hint)) ? await stuck(hint) : null
      if (repository) found.push(repository)
    }
    if (found.length > 0) return { repositories: found, accessLine: '' }

    const queue: { folder: string; depth: number }[] = []
    for (const folder of new Set(roots())) if (await isReadable(folder)) queue.push({ folder, depth: 0 })
    const deadline = Date.now() + budgetMs
    for (let at = 0; at < queue.length && at < FOLDERS_MAX && Date.now() < deadline; at++) {
      const { folder, depth } = queue[at]!
      const rows = await readdir(folder, { withFileTypes: true }).catch((): Dirent[] => [])
      const own = rows.find(({ name }) => name === '.git')
      if (own) {
        const names = own.isDirectory() ? await readdir(path.join(folder, '.git')).catch(() => []) : null
        const isStopped = !names || names.some((name) => OPERATION_FILES.includes(name))
        const repository = isStopped ? await stuck(folder) : null
        if (repository) found.push(repository)
        continue
      }
      if (depth === DEPTH_MAX) continue
      for (const row of rows) {
        if (!row.isDirectory() || row.name.startsWith('.') || SKIP_DIRS.has(row.name)) continue
        const inner = path.join(folder, row.name)
        if (await isReadable(inner)) queue.push({ folder: inner, depth: depth + 1 })
      }
    }
    return {
      repositories: found.sort((a, b) => (b.since ?? 0) - (a.since ?? 0)),
      accessLine: found.length === 0 && closed.size > 0 ? guarded.requestLine([...closed]) : '',
    }
  }
}
