import { stat } from 'node:fs/promises'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { RepositorySearch } from '../registry/repository-search.ts'
import { unmergedFiles } from './conflicts/unmerged-files.ts'
import { OPERATION_FILES } from './diagnose.ts'
import type { DoctorGit } from './doctor-git.ts'

const HINTS_MAX = 20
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
  os: Pick<OperatingSystem, 'path'>
  git: DoctorGit
  beginSearch: RepositorySearch
}

/** Finds the repositories whose merge or rebase stopped at a conflict: among the hints, or else on the disk. */
export function createConflictScan({ os: { path }, git, beginSearch }: ScanDeps) {
  return async (hints: readonly string[]): Promise<ConflictScanResult> => {
    const search = beginSearch()
    const seen = new Set<string>()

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
      const repository = (await search.isReadable(hint)) ? await stuck(hint) : null
      if (repository) found.push(repository)
    }
    if (found.length > 0) return { repositories: found, accessLine: '' }

    for (const { folder, state } of await search.repositories()) {
      const isStopped = !state || state.some((name) => OPERATION_FILES.includes(name))
      const repository = isStopped ? await stuck(folder) : null
      if (repository) found.push(repository)
    }
    return {
      repositories: found.sort((a, b) => (b.since ?? 0) - (a.since ?? 0)),
      accessLine: found.length === 0 ? search.accessLine() : '',
    }
  }
}
