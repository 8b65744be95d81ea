import pMap from 'p-map'
import type { RunGit } from '../../desktop/toolchain/git/run-git.ts'
import type { RepositorySearch } from '../registry/repository-search.ts'

const TIMEOUT_MS = 4000
const AT_ONCE = 8
const REPOSITORIES_MAX = 200

export interface UncommittedWork {
  repositories: {
    root: string
    /** How many files are not committed; null when that can't be read. */
    files: number | null
  }[]
  /** Asks for access to the folders that could not be searched. */
  accessLine: string
}

/** Looks for uncommitted work in the known folders and in all other repositories of the user. */
export const createUncommittedScan =
  (runGit: RunGit, homeFolder: string, beginSearch: RepositorySearch) =>
  async (known: readonly string[]): Promise<UncommittedWork> => {
    const search = beginSearch()
    // Some people keep their settings in a repository that is the home folder itself.
    const environment = { GIT_CEILING_DIRECTORIES: homeFolder }
    const read = (folder: string, ...args: string[]) =>
      runGit(folder, args, { timeoutMs: TIMEOUT_MS, environment })
    const folders = [...known, ...(await search.repositories()).map(({ folder }) => folder)]
    const roots = await pMap(
      [...new Set(folders)].filter((folder) => folder !== homeFolder).slice(0, REPOSITORIES_MAX),
      async (folder) =>
        (await search.isReadable(folder)) &&
        (await read(folder, 'rev-parse', '--path-format=absolute', '--show-toplevel').catch(() => '')).trim(),
      { concurrency: AT_ONCE },
    )
    const repositories = await pMap(
      new Set(roots.flatMap((root) => root || [])),
      async (root) => ({
        root,
        files: await read(root, 'status', '--porcelain').then(
          (status) => status.split('\n').filter(Boolean).length,
          () => null,
        ),
      }),
      { concurrency: AT_ONCE },
    )
    return { repositories, accessLine: search.accessLine() }
  }
