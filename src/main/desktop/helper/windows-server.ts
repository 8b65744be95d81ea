import type { ChildProcess } from 'node:child_process'
import type { JsonObject } from '../../../shared/util/json.ts'
import { textOr } from '../../../shared/util/json.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import { createHelperJob, type HelperJob } from './helper-job.ts'
import { createDaemonRoad } from './road-daemon.ts'
import { createOneShotRoad } from './road-one-shot.ts'
import { createServeRoad } from './road-serve.ts'
import type { AxCliResult, AxRunOptions } from './run-result.ts'

export interface AxServeDeps {
  /** Starts the helper with its input and output as pipes. */
  spawn(helperPath: string, args: string[]): ChildProcess
  runOnce(helperPath: string, args: readonly string[], options: AxRunOptions): Promise<AxCliResult>
  shuttingDown(): boolean
  /** How long a helper that stays may take until it can be asked. */
  readyTimeoutMs?: number
  now?(): number
}

/** One way to have jobs done. It sets each job's `onSettled`, to go on with the next. */
export interface Road {
  readonly mode: 'daemon' | 'serve' | 'one-shot'
  take(job: HelperJob): void
  /** The job has been sent. */
  timedOut(job: HelperJob): void
  /** The job has been sent. */
  aborted(job: HelperJob): void
  /** Makes ready for the first job. */
  prewarm(helperPath: string): void
}

export interface RoadEvents {
  /** The road can't be used on this machine: it hands over what it hasn't sent. */
  closed(): void
  restarted(): void
  /** A number that no job has. */
  nextId(): number
  watched(event: JsonObject): void
}

export type AxServe = ReturnType<typeof createAxServe>

/**
 * Keeps Windows' helper running and gives it the jobs. A daemon does several at a time; where it can't start, a serve
 * process does one after the other; where that can't either, each job has a process of its own.
 */
export function createAxServe(deps: AxServeDeps) {
  /** In the order in which they came. */
  const jobs = new Set<HelperJob>()
  const watchers = createListeners<[event: JsonObject]>('[jarn-desktop] ax-serve')
  const nextRoads = [createServeRoad, createOneShotRoad]
  let lastId = 0
  let restarts = 0

  const events: RoadEvents = {
    closed() {
      const create = nextRoads.shift()
      if (!create) return
      road = create(deps, events)
      for (const job of [...jobs]) if (!job.sent) road.take(job)
    },
    restarted: () => restarts++,
    nextId: () => ++lastId,
    watched: ({ kind, seq, at }) => watchers.tell({ kind: textOr(kind, 'frame'), seq, at }),
  }
  let road: Road = createDaemonRoad(deps, events)

  const waiting = () => [...jobs].filter(({ sent }) => !sent)

  return {
    run(helperPath: string, args: readonly string[], options: AxRunOptions = {}): Promise<AxCliResult> {
      const { job, result } = createHelperJob(++lastId, helperPath, args, options, {
        timedOut: (job) => road.timedOut(job),
        aborted: (job) => road.aborted(job),
        settled: (job) => jobs.delete(job),
      })
      if (options.signal?.aborted) job.drop('cancelled')
      else {
        jobs.add(job)
        road.take(job)
      }
      return result
    },

    /** Drops the input that hasn't been sent; gives how much that was. */
    cancelQueuedInput(reason: string): number {
      const dropped = waiting().filter(({ isInput }) => isInput)
      for (const job of dropped) job.drop(reason)
      if (dropped.length > 0)
        console.warn(`[jarn-desktop] ax-serve: dropped ${dropped.length} queued input (${reason})`)
      return dropped.length
    },

    prewarm: (helperPath: string) => road.prewarm(helperPath),

    /** Hears what the daemon watches; the answer ends that. */
    onWatchEvent: watchers.add,

    stats() {
      const queued = waiting().length
      return { queued, busy: jobs.size > queued, mode: road.mode, restarts }
    },
  }
}
