import pMap from 'p-map'
import type { CodingProject } from '../../../shared/ipc/project-knowledge.ts'
import { presentFields } from '../../../shared/util/present.ts'
import type { GuardedFolders } from '../../safety/blocked-folders/guarded-folders.ts'
import { isDir } from '../../storage/read-files.ts'
import { liveCheckoutOf, mainCheckoutAbove, mainWorktreeOf } from './main-checkout.ts'
import { workspacePackages } from './packages.ts'
import { isNonProjectFolder, type PathRules, projectRootOf } from './project-folder.ts'

const PROJECTS_MAX = 60
const CONCURRENCY = 4

export interface CodingProjectsDeps {
  os: PathRules
  guarded: Pick<GuardedFolders, 'folderOf' | 'isGranted'>
  isBlockedPath(path: string): boolean
  /** The folders in which the user works, the most recent first. */
  folders(): Promise<readonly string[]>
}

/** The user's projects, each once however many of its folders and worktrees they work in. */
export async function codingProjects(deps: CodingProjectsDeps): Promise<CodingProject[]> {
  const { os, guarded, isBlockedPath } = deps

  async function isOpen(folder: string): Promise<boolean> {
    if (!os.path.isAbsolute(folder) || isBlockedPath(folder)) return false
    const guard = guarded.folderOf(folder)
    return !guard || guarded.isGranted(guard)
  }

  async function projectAt(folder: string): Promise<string | null> {
    // Agents keep their worktrees elsewhere, so a worktree may be open to Jarn and its main checkout not.
    if (!(await isOpen(folder)) || !(await isOpen(mainCheckoutAbove(os, folder)))) return null
    const live = liveCheckoutOf(os, folder)
    const project = mainWorktreeOf(os, projectRootOf(os, live) || live)
    return !isNonProjectFolder(os, project) && (await isDir(project)) ? project : null
  }

  const found = await pMap(await deps.folders(), projectAt, { concurrency: CONCURRENCY })
  const projects = [...new Set(found.filter((path) => path !== null))].slice(0, PROJECTS_MAX)
  return pMap(
    projects,
    async (path) => ({
      name: os.path.basename(path),
      path,
      ...presentFields({ packages: await workspacePackages(os, path) }),
    }),
    { concurrency: CONCURRENCY },
  )
}
