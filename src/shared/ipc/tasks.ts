import type { TaskAction } from '../tasks/controls.ts'
import type { HostGrant } from '../tasks/host-grant.ts'
import type { HandoffOffer, PageStartInput, StartedTask } from '../tasks/start-input.ts'
import type { BackgroundTask } from '../tasks/task.ts'
import './ipc.ts'

declare module './ipc.ts' {
  /** A refusal is one sentence for the user. */
  interface BackgroundOps {
    'jarn:backgroundTasks:start': (input: PageStartInput) => StartedTask
    /** `began` names the application in which the user was when the ask began. */
    'jarn:backgroundTasks:handoffWindow': (began: string) => HandoffOffer
    'jarn:backgroundTasks:list': () => BackgroundTask[]
    /** `TaskControls` has the input and the result of each action. */
    'jarn:backgroundTasks:control': (id: string, action: TaskAction, input?: unknown) => object
    'jarn:backgroundTasks:cancel': (id: string) => boolean
    'jarn:backgroundTasks:dismiss': (id: string) => boolean
    /** The machines at which tasks may look without asking. */
    'jarn:backgroundHostGrants:list': () => HostGrant[]
    /** Returns false when there was no such yes. */
    'jarn:backgroundHostGrants:forget': (host: string) => boolean
    /** The names of the user's other machines. */
    'jarn:backgroundHosts:configured': () => string[]
  }
  interface BackgroundEvents {
    'jarn:backgroundTasks:update': (tasks: readonly BackgroundTask[]) => void
  }
}
