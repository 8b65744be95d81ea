/*
 * Names and types the channels of a window that shows one task: requests to open, close or answer
 * go under `BackgroundOps`, while changes of the task, its state and its frames are sent as
 * `BackgroundEvents`.
 */
import type { TaskPipAnswered, TaskPipFrame, TaskPipOpened, TaskPipState } from '../tasks/task-view.ts'
import './ipc.ts'

export const TASK_PIP_IPC = {
  open: 'jarn:taskView:open',
  close: 'jarn:taskView:close',
  current: 'jarn:taskView:current',
  changed: 'jarn:taskView:changed',
  state: 'jarn:taskView:state',
  frame: 'jarn:taskView:frame',
  hello: 'jarn:taskView:hello',
  answer: 'jarn:taskView:answer',
} as const

/**
 * The keys below repeat the texts of `TASK_PIP_IPC`, so a renamed channel has to change in both
 * places.
 */
declare module './ipc.ts' {
  interface BackgroundOps {
    'jarn:taskView:open': (taskId: string) => TaskPipOpened
    'jarn:taskView:close': () => void
    /** The id of the task that the window shows. */
    'jarn:taskView:current': () => string | null
    'jarn:taskView:hello': () => { state: TaskPipState | null; frame: TaskPipFrame | null }
    'jarn:taskView:answer': (choice: string) => TaskPipAnswered
  }
  interface BackgroundEvents {
    'jarn:taskView:changed': (taskId: string | null) => void
    'jarn:taskView:state': (state: TaskPipState) => void
    'jarn:taskView:frame': (frame: TaskPipFrame) => void
  }
}
