import { runSteps } from '../../shared/util/run-steps.ts'
import type { CrewManager } from '../crews/manager/crew-manager.ts'
import type { JobStore } from '../daily/jobs/job-store.ts'
import type { OperationHub } from '../daily/operations/hub.ts'
import type { TaskMailbox } from '../mailbox/task-mailbox.ts'
import type { Memory } from '../memory/install.ts'
import type { BackgroundTaskManager } from '../tasks/contract/task-manager.ts'

interface EraseDeps {
  memory: Pick<Memory, 'onErased'>
  jobs: Pick<JobStore, 'eraseResults'>
  mailbox: Pick<TaskMailbox, 'erase'>
  operations: Pick<OperationHub, 'erase'>
  tasks: Pick<BackgroundTaskManager, 'erase'>
  crews: Pick<CrewManager, 'erase'>
}

/** Deletes the history of background work together with Jarn's memory. What still runs or waits for the user stays. */
export function installErase({ memory, jobs, mailbox, operations, tasks, crews }: EraseDeps): void {
  async function eraseTasks(): Promise<void> {
    const ends = await Promise.allSettled([tasks.erase(), crews.erase()])
    // A change of any task has reported the ended ones again.
    operations.erase()
    for (const end of ends) if (end.status === 'rejected') throw end.reason
  }
  memory.onErased(() =>
    runSteps(
      'erasing the history',
      () => jobs.eraseResults(),
      () => mailbox.erase(),
      () => operations.erase(),
      eraseTasks,
    ),
  )
}
