import { dirname } from 'node:path'
import { projectsNamedIn } from '../../../shared/projects/named-in-text.ts'
import type { FolderReader } from '../../desktop/folder-reader.ts'
import { normPath } from '../names/path-key.ts'

const isWithin = (folder: string, outer: string) => `${normPath(folder)}/`.startsWith(`${normPath(outer)}/`)

/**
 * The name of the repository that the user means, when it lies beside the one in which work is to begin. A command line can
 * lead there itself, as `cp ../blog/footer.ts .` does.
 */
export async function otherRepository(
  folders: Pick<FolderReader, 'entries' | 'exists'>,
  said: string,
  folder: string,
  line = '',
): Promise<string | undefined> {
  const parent = dirname(folder)
  const beside = (await folders.entries(parent)).filter((entry) => entry.isDirectory())
  const projects = beside.map(({ name }) => ({ projectName: name, projectPath: `${parent}/${name}` }))
  const named = projectsNamedIn(said, projects)
  if (named.some(({ projectPath }) => isWithin(folder, projectPath))) return undefined
  // A folder such as "tests" has the name of what is done there.
  const isRepository = await Promise.all(
    named.map(({ projectPath }) => folders.exists(`${projectPath}/.git`)),
  )
  const repositories = named.filter((_, at) => isRepository[at])
  return projectsNamedIn(line, repositories).length > 0 ? undefined : repositories[0]?.projectName
}
