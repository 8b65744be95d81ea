import type { MemoryItem } from '../../../../../shared/memory/item.ts'
import { canonicalProject, type ProjectIdentity } from '../../../../../shared/memory/project.ts'
import { lastPart, slug } from '../../../../shared/projects/names.ts'

export interface MemoryProject {
  name: string
  /** The project's key. */
  repository: string
  /** Its folder; empty when there is none. */
  path: string
}

/** The project under which its memories are filed. Null when its name fits several. */
export function projectMemoryScope(
  { name, repository, path }: MemoryProject,
  items: readonly Pick<MemoryItem, 'entities'>[],
): ProjectIdentity | null {
  const shortName = lastPart(repository.replace(/^local:/, '')) || name
  if (path) return canonicalProject(shortName, path)
  const aliases = new Set([name, shortName, repository].map(slug))
  const matches = items.flatMap(({ entities: { project = '', projectId } }) => {
    const identity = project && aliases.has(slug(project)) ? canonicalProject(project) : null
    return identity ? { ...identity, id: projectId || identity.id } : []
  })
  if (new Set(matches.map(({ id }) => id)).size > 1) return null
  return matches[0] ?? canonicalProject(shortName)
}
