import { join, relative } from 'node:path'
import type { HandoffBrowserChoice } from '../../../shared/tasks/browser-choice.ts'
import { isFinished } from '../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import type { Crews } from '../contract/crew-hooks.ts'
import type { TaskWorkspace } from '../contract/project-copies.ts'
import { type RuntimeDeps, TaskRuntime } from '../runtime/task-runtime.ts'

interface RuntimesDeps {
  folder: string
  runtime: RuntimeDeps
  crews?: Crews
  namesAccountSite?(goal: string): boolean
  isRunning(id: string): boolean
  /** Whether the task ended while its runtime was opening. */
  isCanceled(id: string): boolean
  onChange(task: BackgroundTask, runtime: TaskRuntime): void
  onBrowser(task: BackgroundTask, choice: HandoffBrowserChoice): void
  resumeAfterSignIn(id: string, note: string): Promise<boolean>
}

export type Runtimes = ReturnType<typeof createRuntimes>

/** The copy of a task that has ended, as its record names it. */
function resultOf(task: BackgroundTask, folder: string): TaskWorkspace | undefined {
  const { workspacePath: path, workspaceBase: base, workspaceContract: contract } = task
  if (!isFinished(task) || !path || !base) return undefined
  const sourcePath = contract?.source ?? task.projectPath
  // The copy has the folders of the whole repository.
  const sourceRoot = join(sourcePath, relative(path, join(folder, 'checkout')))
  return { path, base, sourceRoot, sourcePath, ...(contract && { contract }) }
}

/** Keeps one runtime for each task that needs one. */
export function createRuntimes({ folder, runtime: deps, crews, ...state }: RuntimesDeps) {
  const open = new Map<string, TaskRuntime>()
  const opening = new Map<string, Promise<TaskRuntime>>()

  async function openNow(task: BackgroundTask): Promise<TaskRuntime> {
    // Two writers of one task folder would overwrite each other.
    await open.get(task.id)?.close()
    const runtime: TaskRuntime = await TaskRuntime.open(deps, {
      taskId: task.id,
      goal: task.goal,
      folder: join(folder, task.id),
      projectPath: task.projectPath,
      crew: crews?.worker(task) ?? null,
      result: resultOf(task, join(folder, task.id)),
      browser: {
        handoff: task.handoff,
        choice: task.handoffBrowser,
        isWebTask: task.surface === 'web',
        needsAccount: state.namesAccountSite?.(task.goal) === true,
        onChoice: (choice) => state.onBrowser(task, choice),
      },
      window: task.window,
      isRunning: () => state.isRunning(task.id),
      onChange: () => {
        if (task.crew) crews?.worker(task)?.surfacesChanged()
        const current = open.get(task.id)
        if (current) state.onChange(task, current)
      },
      resumeAfterSignIn: (note) => state.resumeAfterSignIn(task.id, note),
    })
    if (state.isCanceled(task.id)) {
      await runtime.close()
      throw new Error('Canceled')
    }
    open.set(task.id, runtime)
    return runtime
  }

  return {
    folderOf: (id: string) => join(folder, id),

    /** The task's runtime, if it is open. */
    get(id: string): TaskRuntime | undefined {
      const runtime = open.get(id)
      return runtime?.stopped ? undefined : runtime
    },

    /** Opens the runtime when there is none. Calls at the same time get the same one. */
    openRuntime(task: BackgroundTask): Promise<TaskRuntime> {
      const current = open.get(task.id)
      if (current && !current.stopped) return Promise.resolve(current)
      let next = opening.get(task.id)
      if (!next) {
        next = openNow(task).finally(() => opening.delete(task.id))
        opening.set(task.id, next)
      }
      return next
    },

    /** Never rejects. */
    async close(id: string): Promise<void> {
      const runtime = open.get(id)
      await runtime?.close()
      if (open.get(id) === runtime) open.delete(id)
    },

    all: () => [...open.values()].filter(({ stopped }) => !stopped),

    shutdownNow(): void {
      for (const runtime of open.values()) runtime.shutdownNow()
    },
  }
}
