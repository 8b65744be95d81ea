import type { ChildProcess } from 'node:child_process'
import type { JsonObject } from '../../../shared/util/json.ts'
import { textOr } from '../../../shared/util/json.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import { createHelperJob, type HelperJob } from './helper-job.ts'
import type { AxCliResult, AxRunOptions } from './run-result.ts'
import { createDaemonTransport } from './windows-transports/daemon.ts'
import { createOneShotTransport } from './windows-transports/one-shot.ts'
import { createServeTransport } from './windows-transports/serve.ts'

export interface AxServeDeps {
  /** Starts the helper with its input and output as pipes. */
  spawn(helperPath: string, args: string[]): ChildProcess
  runOnce(helperPath: string, args: readonly string[], options: AxRunOptions): Promise<AxCliResult>
  shuttingDown(): boolean
  /** How long a persistent helper may take to become ready. */
  readyTimeoutMs?: number
  now?(): number
}

/** One way to run jobs. It sets each job's `onSettled` to continue with the next. */
export interface Transport {
  readonly mode: 'daemon' | 'serve' | 'one-shot'
  take(job: HelperJob): void
  /** Called when a sent job times out. */
  timedOut(job: HelperJob): void
  /** Called when a sent job is aborted. */
  aborted(job: HelperJob): void
  /** Prepares for the first job. */
  prewarm(helperPath: string): void
}

export interface TransportEvents {
  /** Called when the transport can't be used on this machine. Its unsent jobs move to the next one. */
  closed(): void
  restarted(): void
  /** Returns an unused job id. */
  nextId(): number
  watched(event: JsonObject): void
}

export type AxServe = ReturnType<typeof createAxServe>

/**
 * Keeps the Windows helper running and sends it the jobs. A daemon runs several at a time. If that can't
 * start, a serve process runs them one at a time; if that can't either, each job gets its own process.
 */
export function createAxServe(deps: AxServeDeps) {
  /** In the order in which they came. */
  const jobs = new Set<HelperJob>()
  const watchers = createListeners<[event: JsonObject]>('[jarn-desktop] ax-serve')
  const nextTransports = [createServeTransport, createOneShotTransport]
  let lastId = 0
  let restarts = 0

  const events: TransportEvents = {
    closed() {
      const create = nextTransports.shift()
      if (!create) return
      transport = create(deps, events)
      for (const job of [...jobs]) if (!job.sent) transport.take(job)
    },
    restarted: () => restarts++,
    nextId: () => ++lastId,
    watched: ({ kind, seq, at }) => watchers.emit({ kind: textOr(kind, 'frame'), seq, at }),
  }
  let transport: Transport = createDaemonTransport(deps, events)

  const waiting = () => [...jobs].filter(({ sent }) => !sent)

  return {
    run(helperPath: string, args: readonly string[], options: AxRunOptions = {}): Promise<AxCliResult> {
      const { job, result } = createHelperJob(++lastId, helperPath, args, options, {
        timedOut: (job) => transport.timedOut(job),
        aborted: (job) => transport.aborted(job),
        settled: (job) => jobs.delete(job),
      })
      if (options.signal?.aborted) job.drop('cancelled')
      else {
        jobs.add(job)
        transport.take(job)
      }
      return result
    },

    /** Drops the unsent input. Returns the number of jobs dropped. */
    cancelQueuedInput(reason: string): number {
      const dropped = waiting().filter(({ isInput }) => isInput)
      for (const job of dropped) job.drop(reason)
      if (dropped.length > 0)
        console.warn(`[jarn-desktop] ax-serve: dropped ${dropped.length} queued input (${reason})`)
      return dropped.length
    },

    prewarm: (helperPath: string) => transport.prewarm(helperPath),

    /** Subscribes to the daemon's watch events. Returns an unsubscribe function. */
    onWatchEvent: watchers.add,

    stats() {
      const queued = waiting().length
      return { queued, busy: jobs.size > queued, mode: transport.mode, restarts }
    },
  }
}
