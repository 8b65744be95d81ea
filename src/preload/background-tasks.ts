import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { TaskAction, TaskControls } from '../shared/tasks/controls.ts'
import type { PageStartInput } from '../shared/tasks/start-input.ts'
import type { BackgroundTask } from '../shared/tasks/task.ts'
import type { IpcClient } from './client.ts'

/** The tasks that run in the background, for the pages that start and steer them. */
export function backgroundTaskMembers({ invokeOp, onDomainEvent }: IpcClient) {
  const { background } = IPC_DOMAIN
  return {
    startBackgroundTask: (input: PageStartInput) => invokeOp(background, 'jarn:backgroundTasks:start', input),
    /** For an ask in an application that is no browser. `began` names the one that was in front when it began. */
    findHandoffWindow: (began: string) => invokeOp(background, 'jarn:backgroundTasks:handoffWindow', began),
    getBackgroundTasks: () => invokeOp(background, 'jarn:backgroundTasks:list'),
    /** The callback gets the whole list after every change. */
    onBackgroundTasksUpdate: (callback: (tasks: readonly BackgroundTask[]) => void) =>
      onDomainEvent(background, 'jarn:backgroundTasks:update', (tasks) =>
        callback(Array.isArray(tasks) ? tasks : []),
      ),
    /** Rejects with one sentence for the user. */
    controlBackgroundTask: <Action extends TaskAction>(
      id: string,
      action: Action,
      input?: TaskControls[Action]['input'],
    ) =>
      invokeOp(background, 'jarn:backgroundTasks:control', id, action, input) as Promise<
        TaskControls[Action]['result']
      >,
    /** Returns false when the task has already stopped. */
    cancelBackgroundTask: (id: string) => invokeOp(background, 'jarn:backgroundTasks:cancel', id),
    /** The machines at which tasks may look without asking. */
    getBackgroundHostGrants: () => invokeOp(background, 'jarn:backgroundHostGrants:list'),
    forgetBackgroundHostGrant: (host: string) =>
      invokeOp(background, 'jarn:backgroundHostGrants:forget', host),
    getConfiguredBackgroundHosts: () => invokeOp(background, 'jarn:backgroundHosts:configured'),
    /** Returns false while the task runs or waits to run. */
    dismissBackgroundTask: (id: string) => invokeOp(background, 'jarn:backgroundTasks:dismiss', id),
  }
}
