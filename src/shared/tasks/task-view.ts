import type { SignInPrompt } from '../speech/tasks/sign-in.ts'
import type { TaskStanding } from './standing.ts'
import { isFinished } from './states.ts'
import type { BackgroundTask } from './task.ts'

/** The small window that shows the page of a task's browser. */
export interface TaskPipState {
  taskId: string
  title: string
  status: BackgroundTask['status']
  tone: TaskPipTone
  /** One line about the task, or the question that the choices answer. */
  line: string
  source: 'screencast' | 'window' | 'none'
  /** Present while the task waits for a sign-in. */
  ask?: { question: string; choices: string[] }
}

export type TaskPipTone = 'working' | 'waiting' | 'done' | 'stopped'

export interface TaskPipFrame {
  /** A JPEG image as a data address. */
  dataUrl: string
  width: number
  height: number
  capturedAt: number
}

export type TaskPipOpened = { ok: true } | { ok: false; reason: 'no-task' | 'not-watchable' }
export type TaskPipAnswered = { ok: true } | { ok: false; reason: 'no-task' | 'not-a-choice' | 'refused' }

export const TASK_PIP_TONES: Readonly<Record<TaskStanding, TaskPipTone>> = {
  queued: 'working',
  running: 'working',
  asks: 'waiting',
  paused: 'waiting',
  unapplied: 'waiting',
  'to be checked': 'waiting',
  applied: 'done',
  done: 'done',
  'partly done': 'stopped',
  failed: 'stopped',
  stopped: 'stopped',
}

/** Whether the task is in a live state and has a page that can be shown. */
export function taskPipAvailable(task: BackgroundTask): boolean {
  const { kind, crew, provider, dismissedAt, handoff, handoffBrowser, signIn, resources = [] } = task
  return (
    kind === 'agent-task' &&
    !crew &&
    // Records of earlier versions have no provider.
    (provider ?? 'jarn') === 'jarn' &&
    !dismissedAt &&
    !isFinished(task) &&
    Boolean(
      handoff ||
        handoffBrowser ||
        signIn ||
        resources.some((resource) => resource.kind === 'browser' && resource.status === 'running'),
    )
  )
}

/** Whether the task waits for an answer that is given in the island, and not by a sign-in. */
export const taskPipWaitIsPlainQuestion = ({
  status,
  signIn,
}: {
  status: BackgroundTask['status']
  signIn?: SignInPrompt
}): boolean => status === 'waiting_for_input' && !signIn
