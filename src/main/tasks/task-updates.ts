import { join } from 'node:path'
import type { AppWindow } from '../../platform/windows.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { BackgroundTask } from '../../shared/tasks/task.ts'
import { runSteps } from '../../shared/util/run-steps.ts'
import { emitDomainEvent, emitToWindows } from '../ipc/domain-events.ts'

type RootOf = (path: string) => string

interface Plans<Update> {
  /** Returns the plans that changed. */
  update(updates: Update[]): readonly unknown[]
}

export interface TaskUpdatesDeps<Update> {
  getCharacterWindow(): AppWindow | null
  getIslandWindow(): AppWindow | null
  /** Returns the tasks that the signed-in account may see. */
  own(tasks: readonly BackgroundTask[]): readonly BackgroundTask[]
  /** Whether the character page takes asks. */
  characterListens(): boolean
  publishOperations(tasks: readonly BackgroundTask[]): unknown
  recordTelemetry(tasks: readonly BackgroundTask[]): unknown
  followInPip(tasks: readonly BackgroundTask[]): unknown
  getJobStore(): { onTasks(tasks: readonly BackgroundTask[]): unknown; list(): readonly unknown[] } | null
  userModel: {
    onBackgroundTasks(tasks: readonly BackgroundTask[]): Promise<unknown>
    onJobs(jobs: readonly unknown[]): Promise<unknown>
  }
  /** Null until the project plans are loaded. */
  getPlans(): Plans<Update> | null
  /** Call it after a change of the plans. */
  announcePlans(): void
  /** Returns the project folder that contains the path, or an empty string. */
  projectRootOf(path: string): string
  reportPlanUpdate(task: BackgroundTask, file: string, rootOf: RootOf): Update | null
  taskResultPlanUpdate(task: BackgroundTask, rootOf: RootOf): Update | null
  draftFile: string
  /** The ask that pastes a finished draft into the user's application, or null. */
  delegateFollowup(deliver: BackgroundTask['deliver'], draftPath: string | undefined): string | null
  /** Keeps the mark with the task, so that no draft is ever pasted twice. */
  markDelivered(id: string): void
}

/** Creates the task manager's two hooks, which notify the rest of Jarn. */
export function createTaskUpdates<Update>(deps: TaskUpdatesDeps<Update>) {
  const { userModel } = deps
  /** The listed completed tasks whose plans have been processed. */
  let recorded = new Set<string>()
  const rootOf: RootOf = (path) => deps.projectRootOf(path) || path

  function recordResults(tasks: readonly BackgroundTask[]): void {
    const plans = deps.getPlans()
    if (!plans) return
    const fresh = tasks.filter(({ id, status }) => status === 'completed' && !recorded.has(id))
    const seen = new Set([...recorded, ...fresh.map(({ id }) => id)])
    recorded = new Set(tasks.map(({ id }) => id).filter((id) => seen.has(id)))
    const updates = fresh.flatMap((task) => deps.taskResultPlanUpdate(task, rootOf) ?? [])
    const changed = updates.length > 0 ? plans.update(updates) : []
    if (changed.length > 0) deps.announcePlans()
  }

  function followUp(task: BackgroundTask): void {
    if (task.status !== 'completed' || task.deliver?.kind !== 'app' || task.delivered) return
    // No page would receive the ask; `deliverDrafts` or a later change retries it.
    if (!deps.characterListens()) return
    deps.markDelivered(task.id)
    const draft = task.workspacePath && join(task.workspacePath, deps.draftFile)
    const ask = deps.delegateFollowup(task.deliver, draft || undefined)
    if (ask) emitDomainEvent(deps.getCharacterWindow(), IPC_DOMAIN.island, 'guide:ask', ask)
  }

  const followUps = (tasks: readonly BackgroundTask[]) => tasks.map((task) => () => followUp(task))

  return {
    /** Pastes the drafts that finished while no page took asks. */
    deliverDrafts: (tasks: readonly BackgroundTask[]) =>
      runSteps('delivering finished drafts', ...followUps(tasks)),

    onReport(task: BackgroundTask, file: string): void {
      const plans = deps.getPlans()
      const update = plans && deps.reportPlanUpdate(task, file, rootOf)
      if (update && plans.update([update]).length > 0) deps.announcePlans()
    },

    onChange(tasks: readonly BackgroundTask[]): void {
      const own = deps.own(tasks)
      const windows = [deps.getCharacterWindow(), deps.getIslandWindow()].filter((window) => window !== null)
      emitToWindows(windows, IPC_DOMAIN.background, 'jarn:backgroundTasks:update', own)
      const jobs = deps.getJobStore()
      runSteps(
        'a change of the background tasks',
        () => deps.publishOperations(own),
        () => deps.recordTelemetry(tasks),
        () => deps.followInPip(own),
        () => jobs?.onTasks(tasks),
        // A job is learnt from once, and not from each of its runs.
        () => userModel.onBackgroundTasks(tasks.filter(({ job }) => !job)),
        () => jobs && userModel.onJobs(jobs.list()),
        () => recordResults(tasks),
        ...followUps(own),
      )
    },
  }
}
