/*
 * Ages out crew folders in stages whenever the returned function is called, with ages measured
 * against the injected clock. Crews that are active or have busy tasks are passed over; the others
 * lose their copy, then their artifacts, then the whole folder, which stays as long as a checkout
 * is in it. Copies that belong to no listed crew come last. A removal that fails is ignored, so
 * one stubborn folder does not hold up the rest.
 */
import { readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { CREW_UNAPPLIED_KEEP_MS } from '../../../shared/crews/crew.ts'
import { CREW_ID_RE } from '../../../shared/tasks/crew-link.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import type { CrewCopyRow, CrewWorkspaces } from '../contract/workspaces.ts'

const DAY_MS = 86_400_000
const CREW_COPY_KEEP_MS = DAY_MS
const CREW_ARTIFACT_KEEP_MS = 30 * DAY_MS
/** For a copy whose crew has no readable record. */
const CREW_ORPHAN_COPY_MS = 30 * DAY_MS
const CREW_FOLDERS_KEEP = 50

interface CleanUpDeps extends Pick<CrewWorkspaces, 'crewPaths' | 'retireCrewCopy'> {
  folder: string
  isFolder(path: string): boolean
  now(): number
}

/** Returns the function that removes what ended crews have left: first the copy, later the artifacts, then all. */
export function createCleanUp(deps: CleanUpDeps): CrewWorkspaces['pruneCrewWorkspaces'] {
  const { folder, crewPaths, isFolder, now } = deps
  const remove = (path: string) => rm(path, { recursive: true, force: true }).catch(() => {})
  const ageOf = ({ updatedAt }: CrewCopyRow) => now() - Date.parse(updatedAt)

  /** Resolves to null when there was no copy, or when it stays because its changes could not be saved. */
  async function retire(id: string) {
    try {
      return await deps.retireCrewCopy(id)
    } catch (error) {
      console.warn(`[jarn-crew] kept the copy of ${id}, its changes could not be saved:`, messageOf(error))
      return null
    }
  }

  async function retireOrphans(crews: readonly CrewCopyRow[]): Promise<void> {
    const known = new Set(crews.map(({ id }) => id))
    for (const id of await readdir(folder).catch(() => [])) {
      // Busy crews are known too, so their copies are not taken for orphans. Folders not named
      // like a crew are left alone.
      if (known.has(id) || !CREW_ID_RE.test(id)) continue
      const changed = await stat(join(crewPaths(id).workspaceDir, 'checkout')).catch(() => null)
      if (changed && now() - changed.mtimeMs > CREW_ORPHAN_COPY_MS) await retire(id)
    }
  }

  return async (crews, isBusy) => {
    const idle = crews.filter(({ isActive, taskIds }) => !isActive && !isBusy(taskIds))
    const retired: { id: string; taskIds: string[]; patch?: string }[] = []
    for (const crew of idle) {
      const { id, hasChanges, taskIds } = crew
      // An age equal to the limit still keeps the copy.
      if (ageOf(crew) <= (hasChanges ? CREW_UNAPPLIED_KEEP_MS : CREW_COPY_KEEP_MS)) continue
      const { artifactsRoot, workspaceDir } = crewPaths(id)
      // Null also stands for a failed save, so the checkout is looked for again before the
      // artifacts go. They outlast the copy by at least one run.
      const copy = await retire(id)
      if (copy) retired.push({ id, taskIds, ...copy })
      else if (!isFolder(join(workspaceDir, 'checkout')) && ageOf(crew) > CREW_ARTIFACT_KEEP_MS)
        await remove(artifactsRoot)
    }
    // Youngest first, so the slice holds what lies past the fiftieth: of 52 idle crews, the two
    // oldest.
    const oldest = idle.toSorted((a, b) => ageOf(a) - ageOf(b)).slice(CREW_FOLDERS_KEEP)
    for (const { id } of oldest) {
      const { dir, workspaceDir } = crewPaths(id)
      if (!isFolder(join(workspaceDir, 'checkout'))) await remove(dir)
    }
    await retireOrphans(crews)
    return retired
  }
}
