import type { BackgroundTask } from './task.ts'

type SeenTask = Pick<BackgroundTask, 'updatedAt' | 'reviewedAt'>

/** When the task last changed, or the user last looked at its changes. */
export const lastSeenAt = ({ updatedAt, reviewedAt = '' }: SeenTask): string =>
  reviewedAt > updatedAt ? reviewedAt : updatedAt

/** The first task is the one that the user means when they name none. */
export const lastSeenFirst = <Task extends SeenTask>(tasks: readonly Task[]): Task[] =>
  tasks.toSorted((a, b) => lastSeenAt(b).localeCompare(lastSeenAt(a)))
