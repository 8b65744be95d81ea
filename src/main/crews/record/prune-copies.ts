/*
 * Offers the working copies of stored crews for cleanup and hands what comes back, task ids with a
 * patch, to the workers' tasks. The folder names on disk decide which crews are looked at, and a
 * record in memory wins over the stored one, which may be some seconds old. Erasing and restoring
 * find their crews through the same folder scan, in which an unreadable folder counts as an empty
 * one.
 */
import { readdir } from 'node:fs/promises'
import { type CrewRun, isCrewActive } from '../../../shared/crews/crew.ts'
import { CREW_ID_RE } from '../../../shared/tasks/crew-link.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import type { CrewCopyRow } from '../contract/workspaces.ts'
import type { CrewManagerDeps } from '../manager/deps.ts'
import { readCrewRecord } from './crew-record.ts'

interface PruneDeps extends Pick<CrewManagerDeps, 'folder' | 'workspaces' | 'tasks'> {
  /** The record of a crew in memory. */
  runOf(id: string): CrewRun | undefined
}

/** The ids of the crews that have a folder. */
export const storedCrews = async (folder: string): Promise<string[]> =>
  (await readdir(folder).catch(() => [])).filter((name) => CREW_ID_RE.test(name))

/** Removes the copies that old crews no longer need. Each worker's task keeps the crew's changes as a patch. */
export async function pruneCopies({ folder, workspaces, tasks, runOf }: PruneDeps): Promise<void> {
  try {
    const rows = (await storedCrews(folder)).flatMap((id): CrewCopyRow[] => {
      const run = runOf(id) ?? readCrewRecord(workspaces.crewPaths(id).crewJson, id)?.run
      // Without a readable record there is no row, so such a crew is not offered for cleanup.
      if (!run) return []
      const { changes, dismissedAt, updatedAt, workers } = run
      // A pending change counts even after the user dismissed the card. Otherwise 3 files count
      // until the dismissal, and 0 files never do.
      const hasChanges = Boolean(changes && (changes.pending || (changes.files > 0 && !dismissedAt)))
      const taskIds = workers.flatMap(({ taskId }) => (taskId ? [taskId] : []))
      return [{ id, isActive: isCrewActive(run), updatedAt, hasChanges, taskIds }]
    })
    const retired = await workspaces.pruneCrewWorkspaces(rows, tasks.busy)
    for (const { taskIds, patch } of retired) await tasks.crewCopyRemoved(taskIds, patch)
    if (retired.length > 0)
      console.log(
        `[jarn-crew] cleaned up ${retired.length} ended crew ${retired.length === 1 ? 'copy' : 'copies'}`,
      )
  } catch (error) {
    console.warn('[jarn-crew] copy cleanup skipped:', messageOf(error))
  }
}
