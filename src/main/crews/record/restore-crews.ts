/*
 * Brings the stored crews back after a relaunch. Records that are not in memory yet are read,
 * added to the list, and then restored, each in its own crew's queue. A crew that had ended is
 * only settled, one that was still planning fails, and any other gets its workspace, writer lease
 * and watch back before its workers resume and the scheduler takes over. The crews are restored
 * side by side, and a failure in one is logged without holding up the others.
 */
import { type CrewWorker, isCrewActive, isSettled } from '../../../shared/crews/crew.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import type { CrewManagerDeps } from '../manager/deps.ts'
import type { Parking } from '../schedule/parking.ts'
import { PROGRESS_MAX } from '../schedule/worker-report.ts'
import { readCrewRecord } from './crew-record.ts'
import { type LiveCrew, newLiveCrew, openWorkerTasks } from './live-crew.ts'
import { storedCrews } from './prune-copies.ts'

const RESTORE_MAX = 50
const STOPPED_WHILE_PLANNING = 'Jarn stopped while the crew was planning. Ask again to start it.'

interface RestoreDeps
  extends Pick<CrewManagerDeps, 'folder' | 'tasks' | 'workspaces' | 'leases' | 'browsers' | 'screen'> {
  parking: Parking
  crews(): readonly LiveCrew[]
  add(live: LiveCrew): void
  persist(live: LiveCrew): void
  changed(live: LiveCrew): void
  takeWriterLease(live: LiveCrew): void
  settleInterrupted(live: LiveCrew): Promise<void>
  resumeWorker(live: LiveCrew, worker: CrewWorker): Promise<void>
  schedule(live: LiveCrew): Promise<void>
}

/** Goes on with the crews of the application's last run. */
export async function restoreCrews(deps: RestoreDeps): Promise<void> {
  const { tasks, workspaces, leases, parking, screen, persist, changed } = deps

  async function resume(live: LiveCrew, worker: CrewWorker): Promise<void> {
    try {
      await deps.resumeWorker(live, worker)
    } catch (error) {
      const reason = messageOf(error)
      // The failure becomes the worker's end and is not thrown on, so the loop over the other
      // workers continues and the scheduler finds this one settled.
      worker.state = 'failed'
      worker.progress = cutCharsSafe(`Could not resume after Jarn restarted: ${reason}`, PROGRESS_MAX)
      live.record.reports[worker.id] = worker.progress
      // The end is taken here, with its report already stored, so the task is read no more.
      live.ended.add(worker.id)
      leases.releaseTask(worker.taskId!)
      console.warn(`[jarn-crew] worker ${worker.id} could not resume after the relaunch:`, reason)
    }
  }

  async function goOn(live: LiveCrew): Promise<void> {
    const { record } = live
    const { run } = record
    live.workspace = (await workspaces.loadCrewWorkspace(live.paths)) ?? undefined
    deps.takeWriterLease(live)
    for (const worker of run.workers) {
      // The windows in the user's browser were closed.
      if (worker.browserMode === 'user' && !isSettled(worker)) worker.browserMode = 'headless'
      delete worker.tile
      delete worker.notShown
    }
    parking.beginWatch(live)
    // The answer is written again when the scheduler finds that all have ended.
    if (run.status === 'synthesizing') run.status = 'running'
    // A queued worker counts only when it has a task, because without one there is nothing to
    // resume. At the safety net these workers join those already paused, and the set drops
    // duplicates: "a" paused with "a" and "b" found here gives "a" and "b".
    const ran = run.workers.filter(
      ({ taskId, state }) => taskId && (state === 'running' || state === 'queued'),
    )
    // The application ended before all workers had.
    if (record.stopped) for (const taskId of openWorkerTasks(live)) tasks.cancel(taskId)
    // At the safety net all wait for the user's word.
    else if (record.budgetPaused)
      record.budgetPaused = [...new Set([...record.budgetPaused, ...ran.map(({ id }) => id)])]
    else for (const worker of ran) await resume(live, worker)
    changed(live)
    await deps.schedule(live)
  }

  async function restore(live: LiveCrew): Promise<void> {
    const { record } = live
    const { run } = record
    // Comes before the check for an active crew, because a crew that has ended can also have left
    // the window narrowed. The field is removed and stored at once, so that the next start does
    // not move the window again.
    if (record.userWindow) {
      await screen?.restoreUserWindow(run.id, record.userWindow).catch(() => {})
      delete record.userWindow
      persist(live)
    }
    if (!isCrewActive(run)) return deps.settleInterrupted(live)
    if (run.status !== 'planning') return goOn(live)
    run.status = 'failed'
    run.error = STOPPED_WHILE_PLANNING
    changed(live)
  }

  await deps.browsers?.closeAll().catch(() => {})
  const known = new Set(deps.crews().map(({ record }) => record.run.id))
  // Sorted from new to old before the cut: of 60 stored crews the 50 newest come back, and the
  // files of the other 10 are left as they are.
  const records = (await storedCrews(deps.folder))
    .filter((id) => !known.has(id))
    .flatMap((id) => readCrewRecord(workspaces.crewPaths(id).crewJson, id) ?? [])
    .sort((a, b) => b.run.createdAt.localeCompare(a.run.createdAt))
    .slice(0, RESTORE_MAX)
  const restored = records.map((record) => newLiveCrew(record, workspaces.crewPaths(record.run.id)))
  // All are in the list before the first restore step runs, so code that looks through the crews
  // during a restore finds every one of them.
  for (const live of restored) deps.add(live)
  await Promise.all(
    restored.map((live) =>
      live
        .enqueue(() => restore(live))
        .catch((error) => console.error('[jarn-crew] a crew could not be restored:', error)),
    ),
  )
}
