import { type CrewWorker, isSettled } from '../../../shared/crews/crew.ts'
import type { CrewWorkerSpec } from '../../../shared/crews/plan.ts'
import { createSerialQueue } from '../../../shared/util/serial-queue.ts'
import type { LeaseHolder } from '../../leases/surface-leases.ts'
import type { TaskWorkspace } from '../../tasks/contract/project-copies.ts'
import type { FocusWatch } from '../contract/focus-watch.ts'
import type { SplitScreen } from '../contract/screen.ts'
import type { CrewWorkerContext } from '../contract/worker-context.ts'
import type { CrewPaths } from '../contract/workspaces.ts'
import type { CrewRecord } from './crew-record.ts'

/** A crew in memory. Its steps run one at a time, through `enqueue`. */
export interface LiveCrew {
  readonly record: CrewRecord
  readonly paths: CrewPaths
  readonly enqueue: ReturnType<typeof createSerialQueue>
  /** Aborts the lead's model turns. */
  readonly abort: AbortController
  /** By task id. */
  readonly contexts: Map<string, CrewWorkerContext>
  /** The workers whose end was taken. Their tasks are read no more. */
  readonly ended: Set<string>
  /** Stops the watch of a producer's artifact folder, by worker id. */
  readonly artifactWatches: Map<string, () => void>
  workspace?: TaskWorkspace
  layout?: SplitScreen
  watch?: FocusWatch
  /** Holds the lease to write the crew's copy. */
  writer?: LeaseHolder
  parkTimer?: NodeJS.Timeout
  /** Set while nothing has run for a while, so that the user has the whole screen. */
  parked?: {
    hadLayout: boolean
    /** The workers whose browser window was in a tile. */
    browserTiles: string[]
  }
  isReconcileQueued?: boolean
  isTornDown?: boolean
}

export const newLiveCrew = (record: CrewRecord, paths: CrewPaths): LiveCrew => ({
  record,
  paths,
  enqueue: createSerialQueue(),
  abort: new AbortController(),
  contexts: new Map(),
  ended: new Set(record.run.workers.filter(isSettled).map(({ id }) => id)),
  artifactWatches: new Map(),
})

/** For log lines. */
export const shortId = ({ record }: LiveCrew): string => record.run.id.slice(0, 8)

export const workerOf = ({ record }: LiveCrew, id: string | undefined): CrewWorker | undefined =>
  record.run.workers.find((worker) => worker.id === id)

export const specOf = ({ record }: LiveCrew, id: string): CrewWorkerSpec | undefined =>
  record.run.plan?.workers.find((spec) => spec.id === id)

/** The tasks of the workers that have started and not ended. */
export const openWorkerTasks = ({ record }: LiveCrew): string[] =>
  record.run.workers.flatMap((worker) => (worker.taskId && !isSettled(worker) ? [worker.taskId] : []))

export const workerTasks = ({ record }: LiveCrew): string[] =>
  record.run.workers.flatMap(({ taskId }) => (taskId ? [taskId] : []))

export const writerLeaseOf = (crewId: string): string => `workspace-write:${crewId}`

/** The holder is the crew, not the writer's task, so that the end of that task does not free the lease. */
export function writerHolder({ record: { run } }: LiveCrew): LeaseHolder | undefined {
  const writer = run.plan?.workers.find(({ id }) => id === run.writerId)
  return writer && { crewId: run.id, workerId: writer.id, taskId: `crew:${run.id}`, label: writer.label }
}
