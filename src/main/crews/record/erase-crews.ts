import { rm } from 'node:fs/promises'
import { type CrewRun, isCrewActive } from '../../../shared/crews/crew.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import type { CrewManagerDeps } from '../manager/deps.ts'
import { readCrewRecord } from './crew-record.ts'
import type { LiveCrew } from './live-crew.ts'
import { storedCrews } from './prune-copies.ts'

interface EraseDeps extends Pick<CrewManagerDeps, 'folder' | 'workspaces' | 'tasks'> {
  isOwn(run: CrewRun): boolean
  crewOf(id: string): LiveCrew | undefined
  /** Takes the crew out of the list, and writes nothing of it any more. */
  forget(live: LiveCrew): void
}

/** Whether the crew works, or its changes still wait for the user. */
function isNeeded(run: CrewRun): boolean {
  const { changes, dismissedAt } = run
  const isUnapplied = changes?.state === 'unapplied' && changes.files > 0 && !dismissedAt
  return isCrewActive(run) || isUnapplied || changes?.pending !== undefined
}

/** Deletes the account's ended crews with their folders and the tasks of their workers. */
export async function eraseCrews({
  folder,
  workspaces,
  tasks,
  isOwn,
  crewOf,
  forget,
}: EraseDeps): Promise<void> {
  const kept = new Set<string>()

  async function erase(id: string): Promise<void> {
    const { dir, crewJson } = workspaces.crewPaths(id)
    const live = crewOf(id)
    const run = live?.record.run ?? readCrewRecord(crewJson, id)?.run
    // Nothing is known of what a crew without a readable record has changed.
    if (!run || !isOwn(run) || isNeeded(run)) {
      kept.add(id)
      return
    }
    // Also removes the repository's record of the copy.
    await workspaces.retireCrewCopy(id)
    if (live) forget(live)
    await rm(dir, { recursive: true, force: true })
  }

  for (const id of await storedCrews(folder)) {
    const live = crewOf(id)
    // An apply that has begun ends first.
    await (live ? live.enqueue(() => erase(id)) : erase(id)).catch((error) => {
      kept.add(id)
      console.warn('[jarn-crew] a crew could not be erased:', messageOf(error))
    })
  }
  const workers = tasks.list().filter(({ crew }) => crew && !kept.has(crew.crewId))
  await tasks.erase({ workers: workers.map(({ id }) => id) })
}
