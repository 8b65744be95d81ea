/*
 * Judges from a worker's needs whether it can start, must wait or can never run. A need that can
 * no longer be met ends the check at once with a reason for the user, while waiting is only noted,
 * so that a hopeless need later in the list still wins over it.
 */
import { join } from 'node:path'
import type { CrewWorker } from '../../../shared/crews/crew.ts'
import { needOf } from '../../../shared/crews/plan.ts'
import type { CrewWorkspaces } from '../contract/workspaces.ts'
import { artifactsFor } from '../plan/artifact-names.ts'
import { type LiveCrew, specOf, workerOf } from '../record/live-crew.ts'

const NOT_MADE = {
  failed: 'failed',
  canceled: 'was stopped',
  blocked: 'could not run',
} as const

/** Returns null for a worker that can start, "wait", or why it never will. */
export function blockerOf(
  live: LiveCrew,
  worker: CrewWorker,
  { isInPlace }: Pick<CrewWorkspaces, 'isInPlace'>,
): string | null {
  let mustWait = false
  for (const entry of specOf(live, worker.id)?.needs ?? []) {
    const { producer: id, name } = needOf(entry)
    const producer = workerOf(live, id)
    if (!producer) return `Nothing makes ${name}.`
    const { state, label, artifacts, taskId } = producer
    if (state === 'failed' || state === 'canceled' || state === 'blocked')
      return `${label} ${NOT_MADE[state]}, so ${name} was not made.`
    // A file already in place is enough, even while its producer still works. Once one need must
    // wait, the folder is not checked for the others.
    if (state !== 'completed') mustWait ||= !(taskId && isInPlace(join(live.paths.artifactsRoot, id), name))
    else if (artifactsFor(name, artifacts).length === 0) return `${label} finished without leaving ${name}.`
  }
  return mustWait ? 'wait' : null
}
