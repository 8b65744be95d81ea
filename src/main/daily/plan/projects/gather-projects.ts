import { isAbsolute } from 'node:path'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import type { GuardedFolders } from '../../../safety/blocked-folders/guarded-folders.ts'
import {
  type FoundRepository,
  isActiveProject,
  isAgentCheckout,
  type ProjectSummary,
} from './project-summary.ts'
import { type RepoIdentity, readRepoIdentity } from './repo-identity.ts'

/** In milliseconds. Each also ends at the deadline. */
const LIMITS = { deadline: 6000, folderList: 2000, identity: 3000, project: 5000 }
const FOLDERS_MAX = 60
const PROJECTS_MAX = 8

export interface PlanDayProjectsDeps {
  homeFolder: string
  /** The folders that the user has open. */
  workContextPaths(): Promise<readonly string[]>
  /** The folders of all projects that Jarn knows. */
  knownPaths(): readonly string[]
  guarded: Pick<GuardedFolders, 'folderOf' | 'isGranted'>
  isBlockedPath(folder: string): boolean
  /** Resolves to null when the repository can't be read. */
  read(repository: FoundRepository, now: number): Promise<ProjectSummary | null>
  now?(): number
  limits?: typeof LIMITS
}

export interface PlanDayProjects {
  /** Those that the user has open, then the one with the latest commit first. */
  projects: ProjectSummary[]
  /** How many folders were looked at. */
  scanned: number
  /** How many repositories took too long to read. */
  timedOut: number
}

/** Finds the repositories that the user has worked on lately, each once however many worktrees it has. */
export async function gatherPlanDayProjects(deps: PlanDayProjectsDeps): Promise<PlanDayProjects> {
  const { guarded, isBlockedPath, homeFolder, read } = deps
  const { now = Date.now, limits = LIMITS } = deps
  const deadline = now() + limits.deadline
  const within = (limitMs: number) => Math.max(0, Math.min(limitMs, deadline - now()))

  const context: readonly string[] = await settledWithin(deps.workContextPaths, limits.folderList, [])
  const folders = [...new Set([...context, ...deps.knownPaths()])]
    .filter((folder) => isAbsolute(folder))
    .slice(0, FOLDERS_MAX)

  async function identify(folder: string): Promise<RepoIdentity | null> {
    if (isBlockedPath(folder)) return null
    const guard = guarded.folderOf(folder)
    return guard && !(await guarded.isGranted(guard)) ? null : readRepoIdentity(folder, homeFolder)
  }

  const limit = within(limits.identity)
  const identities = await Promise.all(folders.map((folder) => settledWithin(identify(folder), limit, null)))

  const repositories = new Map<string, FoundRepository>()
  for (const [at, identity] of identities.entries()) {
    if (!identity) continue
    const folder = folders[at]!
    const { commonDir, mainRoot, touchedAt, repoSlug } = identity
    const earlier = repositories.get(commonDir)
    repositories.set(commonDir, {
      root: earlier?.root || ([mainRoot, folder].find((path) => path && !isAgentCheckout(path)) ?? ''),
      commonDir,
      repoSlug,
      touchedAt,
      // A terminal in a folder that holds many projects tells nothing about any of them.
      inWorkContext: earlier?.inWorkContext || context.includes(folder),
    })
  }
  const ranked = [...repositories.values()]
    // A repository that is the whole home folder holds the user's settings, no project.
    .filter(({ root }) => root && root !== homeFolder)
    .sort((a, b) => Number(b.inWorkContext) - Number(a.inWorkContext) || b.touchedAt - a.touchedAt)
    .slice(0, PROJECTS_MAX)

  let timedOut = 0
  const summaries = await Promise.all(
    ranked.map(async (repository) => {
      return settledWithin(read(repository, now()), within(limits.project), null, () => timedOut++)
    }),
  )
  const byRoot = new Map<string, ProjectSummary>()
  for (const project of summaries) if (project && !byRoot.has(project.root)) byRoot.set(project.root, project)
  return {
    projects: [...byRoot.values()]
      .filter((project) => isActiveProject(project, now()))
      .sort((a, b) => Number(b.inWorkContext) - Number(a.inWorkContext) || b.lastCommitAt - a.lastCommitAt),
    scanned: folders.length,
    timedOut,
  }
}
