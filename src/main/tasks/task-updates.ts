import { join } from 'node:path'
import type { AppWindow } from '../../platform/windows.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { awaitsPaste } from '../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../shared/tasks/task.ts'
import { runSteps } from '../../shared/util/run-steps.ts'
import { isUntouchedFor, type UserIdle } from '../desktop/focus/user-idle.ts'
import { emitDomainEvent, emitToWindows } from '../ipc/domain-events.ts'

/** Whoever stops to think for a moment goes on writing, and the paste would take the keyboard. */
const LEFT_ALONE_MS = 30_000
const LOOK_AGAIN_MS = 2000

type RootOf = (path: string) => string

/** A finished draft whose ask the page has been given. */
export interface HandedDraft {
  at: number
  /** Lets the draft wait again. */
  takeBack(): void
}

interface Plans<Update> {
  /** Returns the plans that changed. */
  update(updates: Update[]): readonly unknown[]
}

export interface TaskUpdatesDeps<Update> {
  getCharacterWindow(): AppWindow | null
  getIslandWindow(): AppWindow | null
  list(): readonly BackgroundTask[]
  /** Returns the tasks that the signed-in account may see. */
  own(tasks: readonly BackgroundTask[]): readonly BackgroundTask[]
  /** Whether the character page takes asks. */
  characterListens(): boolean
  /** Whether an ask runs. */
  isGuideActive(): boolean
  userIdle: UserIdle
  /** Whether the screen is locked. No paste arrives then. */
  isLocked(): boolean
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
  markDelivered(id: string, isDelivered: boolean): void
}

/** Creates the task manager's two hooks, which notify the rest of Jarn. */
export function createTaskUpdates<Update>(deps: TaskUpdatesDeps<Update>) {
  const { userModel } = deps
  /** The listed completed tasks whose plans have been processed. */
  let recorded = new Set<string>()
  /** Set while a draft waits. */
  let nextLook: NodeJS.Timeout | undefined
  /** The draft that was handed over last, until its ask begins. */
  let handed: { id: string; ask: string; at: number } | undefined
  let isQuitting = false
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

  function followUpOf({ deliver, workspacePath }: BackgroundTask): string | null {
    const draft = workspacePath && join(workspacePath, deps.draftFile)
    return deps.delegateFollowup(deliver, draft || undefined)
  }

  function isLeftAlone(): boolean {
    const idle = deps.userIdle()
    return idle.source === 'none' || isUntouchedFor(idle, LEFT_ALONE_MS)
  }

  /**
   * Hands over the ask that pastes the next finished draft, once that disturbs nobody. Returns whether a task was marked as
   * delivered, so that `onChange` has been called with a newer list.
   */
  function deliverNext(tasks: readonly BackgroundTask[]): boolean {
    const undelivered = tasks.filter(awaitsPaste)
    const withoutDraft = undelivered.find((task) => !followUpOf(task))
    if (withoutDraft) {
      deps.markDelivered(withoutDraft.id, true)
      return true
    }
    const [task] = undelivered
    // When no page would receive the ask, `deliverDrafts` or a later change retries it.
    if (!task || nextLook || isQuitting || !deps.characterListens()) return false
    // The next draft waits for it too: an ask that comes while another begins is taken as a further word to that one.
    nextLook = setTimeout(() => {
      nextLook = undefined
      deliverDrafts()
    }, LOOK_AGAIN_MS).unref()
    if (deps.isGuideActive() || deps.isLocked() || !isLeftAlone()) return false
    const ask = followUpOf(task)!
    deps.markDelivered(task.id, true)
    handed = { id: task.id, ask, at: Date.now() }
    emitDomainEvent(deps.getCharacterWindow(), IPC_DOMAIN.island, 'guide:ask', ask)
    return true
  }

  const deliverDrafts = () =>
    runSteps('delivering a finished draft', () => deliverNext(deps.own(deps.list())))

  return {
    /** Call it when a page begins to take asks. */
    deliverDrafts,

    /** Lets a draft wait whose ask has not begun, and hands over no other. */
    beforeQuit(): void {
      isQuitting = true
      // An ask from longer ago has become part of another one, which may have pasted the draft.
      if (handed && Date.now() - handed.at < LOOK_AGAIN_MS) deps.markDelivered(handed.id, false)
    },

    /** Returns the draft that this ask is to paste, and only once: the user may give the same ask later. */
    takeHandedDraft(said: string): HandedDraft | undefined {
      if (said !== handed?.ask) return undefined
      const { id, at } = handed
      handed = undefined
      return { at, takeBack: () => deps.markDelivered(id, false) }
    },

    onReport(task: BackgroundTask, file: string): void {
      const plans = deps.getPlans()
      const update = plans && deps.reportPlanUpdate(task, file, rootOf)
      if (update && plans.update([update]).length > 0) deps.announcePlans()
    },

    onChange(tasks: readonly BackgroundTask[]): void {
      const own = deps.own(tasks)
      let isOutdated = false
      // Before the pages report the end, because they also say that a draft waits.
      runSteps('delivering a finished draft', () => {
        isOutdated = deliverNext(own)
      })
      if (isOutdated) return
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
      )
    },
  }
}
