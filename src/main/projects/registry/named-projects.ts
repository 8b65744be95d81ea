import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { type FoundProject, nameFit, plainName, SAME_NAME } from './project-names.ts'

interface NamedProjectsDeps {
  os: Pick<OperatingSystem, 'path'>
  isBlockedPath(path: string): boolean
  /** The projects that Jarn has met, wherever they lie. */
  recorded(): Promise<readonly FoundProject[]>
  /** Looks for it on the disk. */
  search(name: string): Promise<readonly FoundProject[]>
  /** When something was last done in the folder's repository; 0 when that can't be read. */
  lastActivity(folder: string): Promise<number>
}

export type NamedProjects = ReturnType<typeof createNamedProjects>

/**
 * Finds the projects that an asked name means as a whole. Of several with the same name, an open one comes first, then
 * one whose folder has the name, then the one with the newest activity. A name that Jarn has only learned counts when no
 * folder, package or repository has it.
 */
export function createNamedProjects({
  os,
  isBlockedPath,
  recorded,
  search,
  lastActivity,
}: NamedProjectsDeps) {
  return async (asked: string, openFolders: readonly string[]): Promise<FoundProject[]> => {
    if (plainName(asked).length < 2) return []
    const mayBe = (projects: readonly FoundProject[]) =>
      projects.filter(({ projectPath }) => !isBlockedPath(projectPath))
    const open = mayBe(
      openFolders.map((folder) => ({ projectPath: folder, projectName: os.path.basename(folder) })),
    )
    const isNamedOpen = open.some((project) => nameFit(asked, project) === SAME_NAME)
    const found = isNamedOpen
      ? open
      : [...open, ...mayBe((await Promise.all([recorded(), search(asked).catch(() => [])])).flat())]
    const best = Math.max(1, ...found.map((project) => nameFit(asked, project)))
    const fitting = found.filter((project) => nameFit(asked, project) === best)
    const own = fitting.filter(({ isLearned }) => !isLearned)
    const meant = own.length > 0 ? own : fitting
    const projects = [...new Map(meant.map((project) => [project.projectPath, project])).values()]
    if (projects.length < 2) return projects

    const isOpen = ({ projectPath }: FoundProject) =>
      openFolders.some((folder) => `${folder}${os.path.sep}`.startsWith(`${projectPath}${os.path.sep}`))
    const rows = projects.map(async (project) => ({
      project,
      order: [
        Number(isOpen(project)),
        // A second clone has another folder name, but the same repository.
        Number(nameFit(asked, { ...project, packageName: '', remoteName: '' }) === best),
        await lastActivity(project.projectPath),
      ],
    }))
    return (await Promise.all(rows))
      .sort((a, b) => a.order.reduce((sign, value, at) => sign || b.order[at]! - value, 0))
      .map(({ project }) => project)
  }
}
