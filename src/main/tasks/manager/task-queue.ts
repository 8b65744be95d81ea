import { CREW_LIMITS, isSamePlace } from '../../../shared/tasks/concurrency.ts'
import { isCommandLineAgent } from '../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'

/** Held by a task while it runs. */
export interface RunSlot {
  /** The folder that no other task may work in meanwhile. */
  projectKey: string
  crewId?: string
  /** Ends the run. */
  controller: AbortController
  /** Resolves after the run's end. */
  ended?: Promise<void>
}

interface QueueDeps {
  tasks(): readonly BackgroundTask[]
  /** Runs the task. The slot is held until this settles. */
  run(task: BackgroundTask, slot: RunSlot): Promise<void>
}

export type TaskQueue = ReturnType<typeof createTaskQueue>

/** Starts queued tasks, oldest first, as far as the limits and their folders allow. */
export function createTaskQueue({ tasks, run }: QueueDeps) {
  const slots = new Map<string, RunSlot>()
  let isStopped = false

  function mayStart({ projectPath, crew }: BackgroundTask): boolean {
    const held = [...slots.values()]
    const peers = held.filter(({ crewId }) => crewId === crew?.crewId)
    if (peers.length >= (crew ? CREW_LIMITS.workers : CREW_LIMITS.backgroundRunning)) return false
    // The workers of a crew share one copy.
    const others = crew ? held.filter(({ crewId }) => crewId !== crew.crewId) : held
    return !others.some(({ projectKey }) => isSamePlace(projectKey, projectPath))
  }

  function pump(): void {
    for (const task of [...tasks()]) {
      if (isStopped) return
      if (task.status !== 'queued' || isCommandLineAgent(task) || slots.has(task.id) || !mayStart(task))
        continue
      const slot: RunSlot = {
        projectKey: task.projectPath,
        ...(task.crew && { crewId: task.crew.crewId }),
        controller: new AbortController(),
      }
      slots.set(task.id, slot)
      slot.ended = run(task, slot)
    }
  }

  return {
    pump,
    slotOf: (id: string) => slots.get(id),
    holds: (id: string) => slots.has(id),
    release: (id: string) => void slots.delete(id),
    /** Starts nothing more, and ends every run. */
    stop(reason: Error): void {
      isStopped = true
      for (const { controller } of slots.values()) controller.abort(reason)
    },
  }
}
