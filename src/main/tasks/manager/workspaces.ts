import { copyFileSync, existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { maskSecrets } from '../../../shared/redaction/scrub/shapes.ts'
import { awaitsPaste, isFinished, isWorkerTask, needsResultCheck } from '../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { countOf } from '../../../shared/util/words.ts'
import { postIslandNotice } from '../../surfaces/island-notices.ts'
import type { ProjectCopies } from '../contract/project-copies.ts'
import type { TaskRecords } from '../records/task-records.ts'
import type { Redact } from '../redact.ts'
import type { Runtimes } from './runtimes.ts'
import type { TaskQueue } from './task-queue.ts'
import { setApplied } from './transitions.ts'

const KEPT_MS = 7 * 86_400_000

interface WorkspacesDeps {
  folder: string
  records: TaskRecords
  runtimes: Runtimes
  queue: TaskQueue
  copies: ProjectCopies
  redact: Redact
  isDisposed(): boolean
  now(): number
}

/** Removes the private copies that nobody needs any more, and keeps their changes as patches. */
export function createWorkspaces(deps: WorkspacesDeps) {
  const { folder, records, runtimes, queue, copies, redact, isDisposed, now } = deps
  // What the user gets back keeps the ids of its links. No log needs them.
  const logged = (error: unknown) => maskSecrets(redact(messageOf(error)), '[redacted]')

  // A draft that waits to be pasted lies in the copy.
  const isLive = (task: BackgroundTask): boolean =>
    queue.holds(task.id) ||
    task.changing !== undefined ||
    awaitsPaste(task) ||
    runtimes.get(task.id)?.isBusy() === true
  const isDone = (task: BackgroundTask): boolean =>
    isFinished(task) &&
    Boolean(task.dismissedAt || task.applied || now() - Date.parse(task.updatedAt) > KEPT_MS)

  /** The task's result is the kept patch now. */
  function retire(task: BackgroundTask, patch: string | undefined): void {
    task.workspacePruned = { at: new Date(now()).toISOString(), ...(patch && { patch }) }
    task.execution = { mode: 'local-background', recoverable: false }
    if (patch) task.resultPath = patch
    records.touched(task)
  }

  async function pruneNow(): Promise<void> {
    const all = records.all()
    await Promise.all(all.filter((task) => isDone(task) && !isLive(task)).map(({ id }) => runtimes.close(id)))
    const pruned = await copies.pruneBackgroundWorkspaces(
      folder,
      all.map((task) => (isLive(task) ? { ...task, status: 'running' } : task)),
    )
    let count = 0
    for (const { id, patch } of pruned) {
      const task = records.get(id)
      if (!task) continue
      retire(task, patch)
      count++
    }
    if (count === 0 || isDisposed()) return
    records.saveAndPublish()
    console.log(`[jarn-background] cleaned up ${countOf(count, 'finished task checkout')}`)
  }

  async function inspect(task: BackgroundTask): Promise<void> {
    const { updatedAt, workspacePath: path, workspaceBase: base } = task
    const isOpen =
      isWorkerTask(task) &&
      task.status === 'completed' &&
      task.workspaceChanges === undefined &&
      !(task.applied || task.verification || task.workspacePruned || needsResultCheck(task))
    if (!isOpen || !path || !base) return
    const hasChanges = await copies.workspaceHasChanges({ path, base }).catch(() => undefined)
    // What the user did meanwhile counts.
    const isSame =
      task.status === 'completed' && task.updatedAt === updatedAt && records.get(task.id) === task
    if (hasChanges === undefined || isDisposed() || !isSame) return
    task.workspaceChanges = hasChanges
    records.touched(task)
    records.saveAndPublish()
  }

  async function settle(task: BackgroundTask): Promise<void> {
    const { id, changing } = task
    if (!changing) return
    try {
      const { applied, note } = await (await runtimes.openRuntime(task)).settleChange(changing)
      setApplied(task, applied, note)
      if (note) postIslandNotice(`${task.projectName}: ${note}`)
      records.touched(task)
      records.saveAndPublish()
    } catch (error) {
      console.warn(`[jarn-background] could not tell whether ${id} is applied:`, logged(error))
    }
  }

  /** Whether the result still waits for the user, or has files that lie nowhere else. */
  async function isNeeded(task: BackgroundTask): Promise<boolean> {
    const {
      dismissedAt,
      applied,
      surface,
      job,
      workspacePruned,
      workspacePath: path,
      workspaceBase: base,
    } = task
    if (task.changing || needsResultCheck(task)) return true
    if (task.outcome === 'uncertain' && !dismissedAt) return true
    // Without a project to apply it to, the result exists only in the copy.
    const isOpen = surface ? !job : !dismissedAt && !applied
    if (!isOpen || !path || !base) return false
    if (workspacePruned) return workspacePruned.patch !== undefined
    if (!surface && task.workspaceChanges !== undefined) return task.workspaceChanges
    return copies.workspaceHasChanges({ path, base }).catch(() => existsSync(path))
  }

  return {
    /** Returns the finished tasks that can be deleted without a loss of work. */
    async unneeded(tasks: readonly BackgroundTask[]): Promise<BackgroundTask[]> {
      const needed = await Promise.all(tasks.map(isNeeded))
      return tasks.filter((_task, index) => !needed[index])
    },

    /** Finds out whether the project has the changes whose apply or undo a crash cut off. */
    async settleChanges(): Promise<void> {
      for (const task of [...records.all()]) if (!isDisposed()) await settle(task)
    },

    async pruneWorkspaces(): Promise<void> {
      if (isDisposed()) return
      await pruneNow().catch((error) =>
        console.warn('[jarn-background] checkout cleanup skipped:', logged(error)),
      )
    },

    /** A crew removed the copy that its workers shared. `patch` holds the crew's changes. */
    async crewCopyRemoved(ids: readonly string[], patch?: string): Promise<void> {
      let count = 0
      for (const id of ids) {
        const task = records.get(id)
        if (!task || task.workspacePruned || isDisposed()) continue
        let kept: string | undefined
        try {
          if (patch) {
            mkdirSync(join(folder, id), { recursive: true, mode: 0o700 })
            copyFileSync(patch, join(folder, id, 'changes.patch'))
            kept = join(folder, id, 'changes.patch')
          }
        } catch {
          // The crew's own patch still has the changes.
        }
        await runtimes.close(id)
        retire(task, kept)
        count++
      }
      if (count > 0 && !isDisposed()) records.saveAndPublish()
    },

    /** Finds out whether finished copies hold changes, for tasks whose end was cut off. */
    async refreshCompletedWorkspaceOutcomes(): Promise<void> {
      for (const task of [...records.all()]) if (!isDisposed()) await inspect(task)
    },
  }
}
