import type { CrewAction, CrewControlInput, CrewControlReply } from '../../../shared/crews/controls.ts'
import { type CrewRun, isCrewActive, isSettled } from '../../../shared/crews/crew.ts'
import type { CrewFocusReport } from '../../../shared/crews/focus-report.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import type { Crews } from '../../tasks/contract/crew-hooks.ts'
import { createChangesControls } from '../end/changes.ts'
import { createSynthesis } from '../end/synthesis.ts'
import { createTeardown } from '../end/teardown.ts'
import { createLeadTurn } from '../plan/lead-turn.ts'
import { createCrewSaving } from '../record/crew-saving.ts'
import { eraseCrews } from '../record/erase-crews.ts'
import { type LiveCrew, workerTasks } from '../record/live-crew.ts'
import { pruneCopies } from '../record/prune-copies.ts'
import { restoreCrews } from '../record/restore-crews.ts'
import { createParking } from '../schedule/parking.ts'
import { createScheduler, STOPPED_BEFORE_START } from '../schedule/scheduler.ts'
import { createStartWorker } from '../workers/start-worker.ts'
import { createWorkerContexts } from '../workers/worker-contexts.ts'
import type { CrewManagerDeps } from './deps.ts'
import { createCrewStart } from './start-crew.ts'
import { createWorkerControls } from './worker-controls.ts'

/** Longer than a window takes to move. */
const CREW_QUIT_WAIT_MS = 3000

export type CrewManager = ReturnType<typeof createCrewManager>

/** Owns all crews, from the ask to the changes that the user applies. */
export function createCrewManager(deps: CrewManagerDeps) {
  const { tasks } = deps
  const crews = new Map<string, LiveCrew>()
  const all = () => [...crews.values()]
  const isOwn = ({ account }: CrewRun) => account === undefined || account === deps.accountId()
  let disposing: Promise<void> | undefined
  const isDisposed = () => disposing !== undefined

  /** The account's crews. Pages need no plan, which holds every worker's whole goal. */
  const list = (): CrewRun[] =>
    structuredClone(
      all()
        .map(({ record }) => record.run)
        .filter(isOwn)
        .map(({ plan: _plan, ...run }) => run),
    )
  const saving = createCrewSaving({ publish: () => deps.onChange(list()) })
  const { changed, persist } = saving

  const leadTurn = createLeadTurn(deps.turn)
  const contexts = createWorkerContexts({ ...deps, crewOf: (id) => crews.get(id), changed })
  const parking = createParking({ ...deps, changed, isDisposed })
  const teardown = createTeardown({ ...deps, parking, persist })
  const changes = createChangesControls({ ...deps, saving })

  /** `reason` is absent when the user stops the crew. Their tasks' ends then lead to the answer. */
  function stopWorkers(live: LiveCrew, reason?: string): void {
    const { record } = live
    // All work has ended. Without the lead's answer, the crew ends with the plain outcome.
    if (record.run.status === 'synthesizing') {
      live.abort.abort(new Error('Stopped'))
      return
    }
    record.stopped = true
    if (reason) record.stopReason = reason
    delete record.budgetPaused
    if (record.run.status === 'planning') live.abort.abort(new Error('Stopped'))
    for (const worker of record.run.workers) {
      if (worker.state === 'waiting') {
        worker.state = 'canceled'
        worker.blockedReason = reason ?? STOPPED_BEFORE_START
      } else if (worker.taskId && !isSettled(worker)) tasks.cancel(worker.taskId)
    }
    changed(live)
    scheduler.requestReconcile(live)
  }

  /** Tasks change many times a second, and a copy of all of them is large. */
  let latestTasks: readonly BackgroundTask[] | undefined
  const scheduler = createScheduler({
    ...deps,
    listTasks: () => latestTasks ?? tasks.list(),
    parking,
    changed,
    startWorker: createStartWorker({ ...deps, changed }),
    stopWorkers,
    synthesize: createSynthesis({
      ...deps,
      leadTurn,
      teardown,
      endStoppedBeforeStart: (live) => starts.endStoppedBeforeStart(live),
      changed,
      isDisposed,
    }),
    isDisposed,
  })

  const prune = () => void pruneCopies({ ...deps, runOf: (id) => crews.get(id)?.record.run })
  const starts = createCrewStart({
    ...deps,
    leadTurn,
    parking,
    scheduler,
    crews: all,
    register(live) {
      crews.set(live.record.run.id, live)
      changed(live)
      prune()
    },
    teardown,
    changed,
    isDisposed,
  })
  const workers = createWorkerControls({
    ...deps,
    workerOfTask: contexts.workerOfTask,
    stopWorkers,
    changed,
  })

  const unsubscribe = tasks.subscribe((list) => {
    latestTasks = list
    for (const live of crews.values()) scheduler.requestReconcile(live)
  })

  async function disposeCrew(live: LiveCrew): Promise<void> {
    scheduler.stopWaiting(live)
    if (!isCrewActive(live.record.run)) return saving.flush(live)
    live.abort.abort(new Error('Jarn is shutting down.'))
    await Promise.all([parking.endLayout(live, ''), parking.endWatch(live, '')])
    persist(live)
  }

  function dispose(): Promise<void> {
    disposing ??= (async () => {
      unsubscribe()
      await Promise.allSettled(all().map(disposeCrew))
      await deps.browsers?.closeAll().catch(() => {})
    })()
    return disposing
  }

  return {
    start: starts.start,
    list,

    async control(id: string, action: CrewAction, input: CrewControlInput = {}): Promise<CrewControlReply> {
      const live = crews.get(id)
      if (!live || !isOwn(live.record.run))
        return { ok: false, line: 'These Jarns are not in the list any more.' }
      const isChange = action === 'review' || action === 'apply' || action === 'undo' || action === 'dismiss'
      if (isChange && action !== 'dismiss') tasks.noteReview(workerTasks(live))
      const reply = await (isChange
        ? live.enqueue(() => changes.changesControl(live, action))
        : action === 'continue-budget' || action === 'resume'
          ? live.enqueue(() => workers.control(live, action, input))
          : workers.control(live, action, input))
      scheduler.requestReconcile(live)
      return { ...reply, crew: structuredClone(live.record.run) }
    },

    /** Whether the crew took the user's focus, as far as it is known now. */
    focusWatch(id: string): CrewFocusReport | null {
      const live = crews.get(id)
      return live?.watch?.report() ?? live?.record.focus ?? null
    },

    /** False for a worker whose crew must not be seen while the user shares the screen or is on a call. */
    mayShow(taskId: string): boolean {
      const run = all().find(({ record }) => record.run.workers.some((worker) => worker.taskId === taskId))
      return !run?.record.run.unshown
    },

    /** For the tasks of the workers. */
    hooks: {
      worker: contexts.hooksOf,
      async controlVerdict(task, action, input) {
        try {
          return workers.controlGate(task, action, input)
        } catch (error) {
          console.warn('[jarn-crew] control gate failed; the control goes through:', error)
          return {}
        }
      },
    } satisfies Crews,

    async restore(): Promise<void> {
      await restoreCrews({
        ...deps,
        parking,
        crews: all,
        add: (live) => void crews.set(live.record.run.id, live),
        persist,
        changed,
        takeWriterLease: starts.takeWriterLease,
        settleInterrupted: changes.settleInterrupted,
        resumeWorker: workers.resumeOwn,
        schedule: scheduler.goOn,
      })
      deps.onChange(list())
      prune()
    },

    accountChanged: () => deps.onChange(list()),

    /** Deletes the account's crews that have ended, unless their changes wait for the user. */
    async erase(): Promise<void> {
      await eraseCrews({
        ...deps,
        isOwn,
        crewOf: (id) => crews.get(id),
        forget(live) {
          saving.flush(live)
          crews.delete(live.record.run.id)
        },
      })
      deps.onChange(list())
    },

    /** For the end of the application. Running crews go on at its next start. */
    dispose,

    /** Puts the user's window back while other processes can still move it. Waits for nothing when no crew works. */
    async beforeQuit(): Promise<void> {
      const isWorking = all().some(({ record }) => isCrewActive(record.run))
      if (isWorking) await settledWithin(dispose, CREW_QUIT_WAIT_MS, undefined)
    },
  }
}
