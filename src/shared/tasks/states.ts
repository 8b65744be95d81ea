import type { BackgroundTask } from './task.ts'

type Status = Pick<BackgroundTask, 'status'>

export const isFinished = ({ status }: Status): boolean =>
  status === 'completed' || status === 'failed' || status === 'canceled'

/** Whether the ask began the task, or was added to it later. */
export const isOfAsk = (
  { askId, joinedAskIds }: Pick<BackgroundTask, 'askId' | 'joinedAskIds'>,
  ask: string,
): boolean => askId === ask || joinedAskIds?.includes(ask) === true

/** Whether the task is a coding agent in a terminal. Such a task never queues and has no private copy. */
export const isCommandLineAgent = ({ kind, provider }: Pick<BackgroundTask, 'kind' | 'provider'>): boolean =>
  kind === 'agent-task' && (provider === 'claude' || provider === 'codex')

/** Whether Jarn's own worker runs the task. */
export const isWorkerTask = (task: Pick<BackgroundTask, 'kind' | 'provider'>): boolean =>
  task.kind === 'agent-task' && !isCommandLineAgent(task)

/** Whether the user must check an interrupted step before the task can go on. */
export const needsResultCheck = ({ recovery }: Pick<BackgroundTask, 'recovery'>): boolean =>
  recovery?.required === true

/** Whether its result still has to be pasted into an application of the user's. */
export const awaitsPaste = ({
  status,
  deliver,
  delivered,
}: Pick<BackgroundTask, 'status' | 'deliver' | 'delivered'>): boolean =>
  status === 'completed' && deliver?.kind === 'app' && !delivered

const DEFAULT_TITLE = /^(?:background (?:jarn|task|agent)|agent task|jarn task)$/i

/** Whether the title says nothing about the task, so that its goal is shown instead. */
export const isDefaultTitle = (title: string): boolean => DEFAULT_TITLE.test(title.trim())
