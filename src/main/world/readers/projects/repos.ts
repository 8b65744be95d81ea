import pMap from 'p-map'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import type { UsedFolder } from '../../../desktop/terminals/agent-files/claude/project-folders.ts'
import { dayOf, type FactDraft, firstOfEachId } from '../../facts/fact.ts'
import type { Host } from '../app-folders.ts'
import { MINUTE_MS, type WorldReader } from '../reader.ts'
import type { ProjectDescription } from './description.ts'
import { type GitInfo, githubSlug } from './git-info.ts'

const FOLDERS_MAX = 40
const CONCURRENCY = 4
const PATH_MAX = 400

export interface ProjectDeps {
  os: Host
  isBlocked(path: string): boolean
  describe(folder: string): Promise<ProjectDescription>
}

interface ReposDeps extends ProjectDeps {
  folders(): Promise<readonly UsedFolder[]>
  git(folder: string): Promise<GitInfo | null>
}

/** A repository when the project is on GitHub, else a project folder. `attrs` come after the common ones. */
export function projectFact(
  os: Host,
  { name, path, slug }: { name?: string; path: string; slug?: string },
  description: ProjectDescription,
  attrs: FactDraft['attrs'],
): FactDraft {
  return {
    ...(slug ? { id: `repo:${slug}`, kind: 'repo' } : { id: `project:${path}`, kind: 'project' }),
    attrs: {
      name: name || slug?.split('/')[1] || os.path.basename(path),
      ...description,
      path,
      slug,
      url: slug && `https://github.com/${slug}`,
      ...attrs,
    },
  }
}

/** Each project folder once, the one used last first. */
function recentFolders(used: readonly UsedFolder[], { os, isBlocked }: ProjectDeps): UsedFolder[] {
  const isProject = ({ path }: UsedFolder) =>
    os.path.isAbsolute(path) && os.path.relative(os.homeFolder, path) !== '' && path.length <= PATH_MAX
  const folders = used
    .map(({ path, at }) => ({ path: trimEndChars(path, `/${os.path.sep}`), at }))
    .filter((folder) => isProject(folder) && !isBlocked(folder.path))
    .sort((a, b) => b.at - a.at)
  return [...Map.groupBy(folders, ({ path }) => path).values()]
    .map(([latest]) => latest!)
    .slice(0, FOLDERS_MAX)
}

/** The folders in which the user has run coding agents. */
export const reposReader = (deps: ReposDeps): WorldReader => ({
  source: 'local-repos',
  ttlMs: 10 * MINUTE_MS,
  timeoutMs: 8000,
  async read(signal) {
    async function factsOf({ path, at }: UsedFolder): Promise<FactDraft[]> {
      const git = await deps.git(path)
      if (!git) return []
      const attrs = { branch: git.branch, last_used: dayOf(at) }
      return [projectFact(deps.os, { path, slug: githubSlug(git.remote) }, await deps.describe(path), attrs)]
    }
    const folders = recentFolders(await deps.folders(), deps)
    return firstOfEachId((await pMap(folders, factsOf, { concurrency: CONCURRENCY, signal })).flat())
  },
})
