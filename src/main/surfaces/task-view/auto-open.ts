import { worksBesideUser } from '../../../shared/tasks/browser-choice.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { taskPipAvailable } from '../../../shared/tasks/task-view.ts'
import { log, shortId } from './deps.ts'
import { taskPipLooksOutside } from './openable-url.ts'

interface AutoOpenDeps {
  /** The task that the window shows now. */
  shown(): string | null
  /** Returns whether the window shows the task now. */
  open(taskId: string): boolean
}

const signInKey = ({ id, signIn, question = '' }: BackgroundTask) => [id, signIn?.host, question].join('\0')

/** Decides which tasks open the window by themselves: each once, and again for every new sign-in. */
export function createAutoOpen({ shown, open }: AutoOpenDeps) {
  const considered = new Set<string>()
  const signIns = new Set<string>()

  function openForSignIns(tasks: readonly BackgroundTask[]): string | null {
    let opened: string | null = null
    for (const task of tasks) {
      const { id, status, signIn, dismissedAt, crew } = task
      if (status !== 'waiting_for_input' || !signIn) {
        for (const key of signIns) if (key.startsWith(`${id}\0`)) signIns.delete(key)
        continue
      }
      const key = signInKey(task)
      if (signIn.state !== 'offered' || dismissedAt || crew || signIns.has(key)) continue
      signIns.add(key)
      if (shown() !== null || !open(id)) continue
      opened = id
      considered.add(id)
      log(`opened for the sign-in wait of task ${shortId(id)} (${signIn.host})`)
    }
    return opened
  }

  function openForPages(tasks: readonly BackgroundTask[]): string | null {
    let opened: string | null = null
    for (const task of tasks) {
      const { id, handoff } = task
      if (considered.has(id) || !(handoff ? taskPipAvailable(task) : taskPipLooksOutside(task))) continue
      considered.add(id)
      if (handoff && worksBesideUser(task.handoffBrowser)) {
        log(`not auto-opened for hand-off ${shortId(id)} (a tab in the user's own browser, beside them)`)
        continue
      }
      if (shown() !== null || !open(id)) continue
      opened = id
      log(`auto-opened for ${handoff ? 'hand-off' : 'a page on the web, task'} ${shortId(id)}`)
    }
    return opened
  }

  return {
    /** The user opened or closed the window of this task, so it never opens by itself. */
    note: (taskId: string) => void considered.add(taskId),
    /** Tasks of an earlier run of the application don't open the window. */
    seed(tasks: readonly BackgroundTask[]): void {
      for (const task of tasks) {
        considered.add(task.id)
        if (task.signIn) signIns.add(signInKey(task))
      }
    },
    /** Opens the window for at most one task, never in place of another. Returns that task. */
    onTasks: (tasks: readonly BackgroundTask[]): string | null =>
      openForSignIns(tasks) ?? openForPages(tasks),
  }
}
