import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import { TASK_PIP_IPC } from '../shared/ipc/task-view.ts'
import type { TaskPipFrame, TaskPipState } from '../shared/tasks/task-view.ts'
import type { IpcClient } from './client.ts'

const { background } = IPC_DOMAIN

/** Opens and follows the window that shows a task's page. */
export const taskViewMembers = ({ invokeOp, onDomainEvent }: IpcClient) => ({
  openTaskPip: (taskId: string) => invokeOp(background, TASK_PIP_IPC.open, taskId),
  closeTaskPip: () => invokeOp(background, TASK_PIP_IPC.close),
  currentTaskPip: () => invokeOp(background, TASK_PIP_IPC.current),
  onTaskPipChanged: (callback: (taskId: string | null) => void) =>
    onDomainEvent(background, TASK_PIP_IPC.changed, (taskId) =>
      callback(typeof taskId === 'string' ? taskId : null),
    ),
})

/** For the page of that window. */
export function createJarnPip({ invokeOp, onDomainEvent }: IpcClient) {
  return {
    hello: () => invokeOp(background, TASK_PIP_IPC.hello),
    onState: (callback: (state: TaskPipState) => void) =>
      onDomainEvent(background, TASK_PIP_IPC.state, callback),
    onFrame: (callback: (frame: TaskPipFrame) => void) =>
      onDomainEvent(background, TASK_PIP_IPC.frame, callback),
    /** Answers the sign-in question that the window shows with one of its choices. */
    answer: (choice: string) => invokeOp(background, TASK_PIP_IPC.answer, choice),
    close: () => invokeOp(background, TASK_PIP_IPC.close),
  }
}
