import { z } from 'zod'
import type { MessageEndpoint } from '../../platform/messages.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { TASK_ACTIONS } from '../../shared/tasks/controls.ts'
import type { BackgroundTask } from '../../shared/tasks/task.ts'
import { createDomainIpcShim } from '../ipc/domain-channels.ts'
import { TASK_PAGES } from '../ipc/own-pages.ts'
import type { BackgroundTaskManager } from './contract/task-manager.ts'

interface TaskOpsDeps {
  messages: MessageEndpoint
  manager: Pick<BackgroundTaskManager, 'control' | 'cancel' | 'dismiss'>
  /** The tasks of the signed-in account. */
  own(): readonly BackgroundTask[]
}

/**
 * Lets the pages follow and steer the tasks. A control can type into a terminal and change the user's project, so no
 * other page may call one.
 */
export function registerTaskOps({ messages, manager, own }: TaskOpsDeps): void {
  const { handle } = createDomainIpcShim(messages, IPC_DOMAIN.background)
  const id = z.string().min(1)
  handle('jarn:backgroundTasks:list', { callers: TASK_PAGES }, () => [...own()])
  handle(
    'jarn:backgroundTasks:control',
    { callers: TASK_PAGES, args: [id, z.enum(TASK_ACTIONS), z.unknown()] },
    (_event, task, action, input) => manager.control(task, action, (input ?? {}) as never),
  )
  handle('jarn:backgroundTasks:cancel', { callers: TASK_PAGES, args: [id] }, (_event, task) =>
    manager.cancel(task),
  )
  handle('jarn:backgroundTasks:dismiss', { callers: TASK_PAGES, args: [id] }, (_event, task) =>
    manager.dismiss(task),
  )
}
