import { join } from 'node:path'
import { CREW_WORKER_ID_RE } from '../../../shared/tasks/crew-link.ts'
import type { CrewRules } from '../contract/worker-rules.ts'

/** Begins a path in the artifact folder of a worker: "@crew/WORKER/FILE". */
const CREW_ARTIFACT_PREFIX = '@crew/'
const PATH_MAX = 1024
const ID_SHOWN = 40
const UNSAFE_RE = /[\0\\]/

export const ownFolder = (workerId: string): string => `${CREW_ARTIFACT_PREFIX}${workerId}/<file>`

type ArtifactPath = { workerId: string; rest: string } | { error: string }

/** Returns null for a path that does not begin with "@crew/". */
export function parseCrewArtifactPath(path: string): ArtifactPath | null {
  if (!path.startsWith(CREW_ARTIFACT_PREFIX)) return null
  const [workerId = '', ...parts] = path.slice(CREW_ARTIFACT_PREFIX.length).replace(/\/$/, '').split('/')
  if (!CREW_WORKER_ID_RE.test(workerId))
    return {
      error: `"${path}" does not name a crew artifact folder (${CREW_ARTIFACT_PREFIX}<worker id>/<file>).`,
    }
  return UNSAFE_RE.test(path) || parts.some((part) => !part || part === '.' || part === '..')
    ? { error: `"${path}" leaves the crew artifact folder; use a plain path inside it.` }
    : { workerId, rest: parts.join('/') }
}

/** Workers read in all artifact folders, and write in their own. */
export const crewArtifactTarget: CrewRules['artifactTarget'] = (path, artifactsRoot, ownWorkerId, mode) => {
  if (path.length > PATH_MAX || UNSAFE_RE.test(path))
    throw new Error(`Use a path like ${CREW_ARTIFACT_PREFIX}<worker>/<file>.`)
  const [workerId = '', ...given] = path.slice(CREW_ARTIFACT_PREFIX.length).split('/')
  const parts = given.filter(Boolean)
  const isWrite = mode === 'write'
  if (!workerId) {
    if (isWrite || parts.length > 0)
      throw new Error(`Write into your own artifact folder, ${ownFolder(ownWorkerId)}.`)
    return artifactsRoot
  }
  if (!CREW_WORKER_ID_RE.test(workerId))
    throw new Error(`There is no crew worker named ${workerId.slice(0, ID_SHOWN)}.`)
  if (isWrite && workerId !== ownWorkerId)
    throw new Error(
      `Write only into your own artifact folder, ${CREW_ARTIFACT_PREFIX}${ownWorkerId}/. ${workerId}'s folder is read-only for you.`,
    )
  // Refused and not resolved, so that the join below cannot climb from one worker's folder into
  // another's.
  if (parts.includes('..')) throw new Error('Path is outside the crew artifact folders.')
  const plain = parts.filter((part) => part !== '.')
  if (isWrite && plain.length === 0) throw new Error('Name a file inside your artifact folder.')
  return join(artifactsRoot, workerId, ...plain)
}
