import { MEMORY_LOCAL_SCOPE } from '../../shared/memory/scope.ts'
import type { BackgroundTask } from '../../shared/tasks/task.ts'

/** Returns the tasks that the signed-in account may see. Those of earlier versions know only whose memory they read. */
export const ownTasks = (
  tasks: readonly BackgroundTask[],
  accountId: string | undefined,
): readonly BackgroundTask[] =>
  tasks.filter(({ account, memoryScope = MEMORY_LOCAL_SCOPE }) => {
    const owner = account ?? memoryScope
    return owner === MEMORY_LOCAL_SCOPE || owner === accountId
  })
