import type { TaskAction } from '../tasks/controls.ts'
import type { PageStartInput, StartedTask } from '../tasks/start-input.ts'
import type { BackgroundTask } from '../tasks/task.ts'
import './ipc.ts'

declare module './ipc.ts' {
  /** A refusal is one sentence for the user. */
  interface BackgroundOps {
    'jarn:backgroundTasks:start': (input: PageStartInput) => StartedTask
    'jarn:backgroundTasks:list': () => BackgroundTask[]
    /** `TaskControls` has the input and the result of each action. */
    'jarn:backgroundTasks:control': (id: string, action: TaskAction, input?: unknown) => object
    'jarn:backgroundTasks:cancel': (id: string) => boolean
    'jarn:backgroundTasks:dismiss': (id: string) => boolean
  }
  interface BackgroundEvents {
    'jarn:backgroundTasks:update': (tasks: readonly BackgroundTask[]) => void
  }
}
