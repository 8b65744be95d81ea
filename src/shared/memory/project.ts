import { oneLine } from '../util/one-line.ts'
import { trimEndChars } from '../util/trim-chars.ts'
import type { MemoryEntities } from './item.ts'

export type ProjectNames = Pick<MemoryEntities, 'project' | 'projectId'>

export interface ProjectIdentity {
  name: string
  id: string
  path?: string
}

/** The identity that a memory's `projectId` carries. Null for an empty name. */
export function canonicalProject(rawName: string, rawPath = ''): ProjectIdentity | null {
  const name = oneLine(rawName, 120)
  if (!name) return null
  const path = trimEndChars(rawPath.trim().replaceAll('\\', '/'), '/')
  return path ? { name, id: `path:${path}`, path } : { name, id: `name:${name.toLowerCase()}` }
}

/** The form in which project names and ids are compared. */
export const projectName = (nameOrId: unknown): string =>
  typeof nameOrId === 'string'
    ? oneLine(nameOrId)
        .toLowerCase()
        .replace(/^name:/, '')
    : ''

export const namesProject = ({ project, projectId }: ProjectNames): boolean => Boolean(project || projectId)

/** When both sides have a folder, it decides: two projects may share a name. */
export function sameMemoryProject(one: ProjectNames, other: ProjectNames): boolean {
  const [oneId, otherId] = [projectName(one.projectId), projectName(other.projectId)]
  if (oneId.startsWith('path:') && otherId.startsWith('path:')) return oneId === otherId
  const name = projectName(one.project) || oneId
  return name !== '' && name === (projectName(other.project) || otherId)
}

/** Tells a project's memories from those of other projects and from global ones. */
export const scopeOf = ({ project, projectId }: ProjectNames): string =>
  projectName(projectId) || projectName(project) || 'global'
