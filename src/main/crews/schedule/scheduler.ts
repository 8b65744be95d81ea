import { join } from 'node:path'
import { type CrewWorker, isCrewActive, isSettled } from '../../../shared/crews/crew.ts'
import type { CrewWorkerSpec } from '../../../shared/crews/plan.ts'
import { isFinished } from '../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { countOf } from '../../../shared/util/words.ts'
import type { CrewManagerDeps } from '../manager/deps.ts'
import { type LiveCrew, shortId, specOf } from '../record/live-crew.ts'
import { stopArtifactWatches, syncArtifactWatches } from './artifact-watches.ts'
import { blockerOf } from './blockers.ts'
import { crewBudgetStep } from './crew-budget.ts'
import type { Parking } from './parking.ts'
import { progressOf, reportOf } from './worker-report.ts'

export const STOPPED_BEFORE_START = 'Stopped by you before it started.'
const NOT_LISTED = 'Its task is no longer listed.'
const SECOND_NET = 'The Jarns reached their spending safety net a second time, so Jarn stopped them.'

interface SchedulerDeps extends Pick<CrewManagerDeps, 'tasks' | 'workspaces' | 'leases' | 'redact'> {
  /** The latest list, which is only read. */
  listTasks(): readonly BackgroundTask[]
  parking: Parking
  changed(live: LiveCrew): void
  startWorker(live: LiveCrew, spec: CrewWorkerSpec, worker: CrewWorker): Promise<void>
  stopWorkers(live: LiveCrew, reason: string): void
  /** Called once, when every worker has settled. */
  synthesize(live: LiveCrew): Promise<void>
  isDisposed(): boolean
}

export type Scheduler = ReturnType<typeof createScheduler>

/** Changes of what this key holds may let the scheduler act. */
const reconcileKey = ({ record: { run, budgetPaused, stopped, stopReason } }: LiveCrew): string =>
  JSON.stringify([
    run.workers.map(({ state, costUsd, progress, artifacts }) => [
      state,
      costUsd,
      progress,
      artifacts.length,
    ]),
    run.costUsd,
    run.budgetAsk?.at,
    budgetPaused,
    stopped,
    stopReason,
  ])

/** Whether the workers can run now. */
const isRunning = ({ record: { run } }: LiveCrew): boolean =>
  isCrewActive(run) && run.status !== 'planning' && run.status !== 'synthesizing' && run.plan !== undefined

/** Starts each worker when the files that it needs are there, and follows the workers' tasks. It uses no model. */
export function createScheduler(deps: SchedulerDeps) {
  const { tasks, workspaces, leases, parking, changed } = deps
  const blocker = (live: LiveCrew, worker: CrewWorker) => blockerOf(live, worker, workspaces)

  /** Returns whether the worker's state changed. */
  async function advance(live: LiveCrew, worker: CrewWorker): Promise<boolean> {
    const { stopped, budgetPaused } = live.record
    const blocked = stopped ? null : blocker(live, worker)
    if (stopped) {
      worker.state = 'canceled'
      worker.blockedReason = STOPPED_BEFORE_START
    } else if (blocked && blocked !== 'wait') {
      worker.state = 'blocked'
      worker.blockedReason = blocked
    } else if (blocked || budgetPaused) return false
    else await deps.startWorker(live, specOf(live, worker.id)!, worker)
    return true
  }

  function setStatus(live: LiveCrew): void {
    const { run } = live.record
    const open = run.workers.filter((worker) => !isSettled(worker)).map(({ state }) => state)
    const has = (...states: string[]) => open.some((state) => states.includes(state))
    if (has('running', 'queued')) run.status = 'running'
    else if (has('waiting_for_input')) run.status = 'waiting_for_input'
    else run.status = has('paused') ? 'paused' : 'running'
  }

  async function schedule(live: LiveCrew): Promise<void> {
    if (!isRunning(live) || deps.isDisposed()) return
    const { workers } = live.record.run
    // A worker that is blocked or fails to start blocks those that need it.
    for (let isChanged = true; isChanged; ) {
      isChanged = false
      for (const worker of workers)
        if (worker.state === 'waiting') isChanged = (await advance(live, worker)) || isChanged
    }
    syncArtifactWatches(live, () => requestReconcile(live))
    if (workers.every(isSettled)) return deps.synthesize(live)
    setStatus(live)
    await parking.parkCheck(live)
    changed(live)
  }

  function follow(live: LiveCrew, worker: CrewWorker, task: BackgroundTask | undefined): void {
    const { reports } = live.record
    if (!task) {
      worker.state = 'failed'
      worker.progress = NOT_LISTED
      reports[worker.id] ??= NOT_LISTED
      live.ended.add(worker.id)
      return
    }
    worker.state = task.status
    worker.costUsd = task.usage?.costUsd ?? worker.costUsd
    worker.progress = progressOf(task)
    if (!isFinished(task)) return
    live.ended.add(worker.id)
    worker.artifacts = workspaces.listArtifacts(join(live.paths.artifactsRoot, worker.id))
    reports[worker.id] = reportOf(task, deps.redact)
    leases.releaseTask(task.id)
  }

  /** Holds every worker when the crew has reached its safety net, and asks the user once. */
  async function keepBudget(live: LiveCrew, hasSpentWorker: boolean): Promise<void> {
    const { record } = live
    const { run } = record
    // There is nothing left to hold or to ask about.
    if (run.workers.every(isSettled)) return
    const { ask, pause } = crewBudgetStep(run, hasSpentWorker)
    if (record.stopped) return
    if (ask) {
      const count = countOf(run.workers.length, 'Jarn')
      console.log(
        `[jarn-crew] ${shortId(live)} budget ask: ${count} passed the ask share of the spending net`,
      )
    }
    if (pause && run.budgetAsk?.answered) return deps.stopWorkers(live, SECOND_NET)
    if (!pause && !record.budgetPaused) return
    const running = run.workers.filter(
      ({ taskId, state }) => taskId && (state === 'running' || state === 'queued'),
    )
    if (record.budgetPaused && running.length === 0) return
    record.budgetPaused = [...new Set([...(record.budgetPaused ?? []), ...running.map(({ id }) => id)])]
    // The hold also keeps a worker from starting whose pause is refused.
    await Promise.allSettled(running.map(({ taskId }) => tasks.control(taskId!, 'pause', {})))
  }

  async function reconcile(live: LiveCrew): Promise<void> {
    if (!isRunning(live) || deps.isDisposed()) return
    const { workers } = live.record.run
    const before = reconcileKey(live)
    const ended = live.ended.size
    const listed = new Map(deps.listTasks().map((task) => [task.id, task]))
    const followed = workers.filter(({ id, taskId }) => taskId && !live.ended.has(id))
    for (const worker of followed) follow(live, worker, listed.get(worker.taskId!))
    await keepBudget(
      live,
      followed.some(({ taskId }) => listed.get(taskId!)?.budgetStop),
    )
    /** A worker can start, or never will. */
    const canAdvance = workers.some((worker) => {
      const blocked = worker.state === 'waiting' ? blocker(live, worker) : 'wait'
      return blocked === null ? !live.record.budgetPaused : blocked !== 'wait'
    })
    const isNews = live.ended.size > ended || workers.every(isSettled) || reconcileKey(live) !== before
    if (isNews || canAdvance) await schedule(live)
  }

  /** Requests that come before the pass begins share it. */
  function requestReconcile(live: LiveCrew): void {
    if (live.isReconcileQueued || deps.isDisposed() || !isCrewActive(live.record.run)) return
    live.isReconcileQueued = true
    void live
      .enqueue(() => {
        live.isReconcileQueued = false
        return reconcile(live)
      })
      .catch((error) => console.error('[jarn-crew] scheduling failed:', error))
  }

  return {
    schedule,
    requestReconcile,
    /** For a crew of the application's last run, on its queue. */
    async goOn(live: LiveCrew): Promise<void> {
      await reconcile(live)
      await schedule(live)
    },
    /** Ends the timers and folder watches of a crew. */
    stopWaiting(live: LiveCrew): void {
      parking.clearTimer(live)
      stopArtifactWatches(live)
    },
  }
}
