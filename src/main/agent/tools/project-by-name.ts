import { normText } from '../../../shared/util/norm-text.ts'

export interface NamedProjects {
  projects(): readonly { projectName: string; projectPath: string }[]
  /** Looks on the disk for the one project of this name. */
  findFolder(name: string): Promise<string | null>
}

/** The folder of the project that a plan names, with or without "project:". Null when there is none. */
export async function projectByName({ projects, findFolder }: NamedProjects, given: string) {
  const name = given.replace(/^project:/, '')
  const known = projects().find(({ projectName }) => normText(projectName) === normText(name))
  return known?.projectPath ?? findFolder(name)
}
