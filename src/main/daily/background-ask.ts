import type { BackgroundTaskStartInput } from '../../shared/tasks/start-input.ts'

export type StartTask = (input: BackgroundTaskStartInput) => Promise<{ id: string }>
/** Starts an ask of the daily assistant as a background task. */
export type StartBackgroundAsk = (ask: string) => Promise<{ id: string }>

export const createBackgroundAsk =
  (startTask: StartTask): StartBackgroundAsk =>
  (goal) =>
    startTask({ kind: 'agent-task', projectPath: '', goal, trigger: 'job' })
