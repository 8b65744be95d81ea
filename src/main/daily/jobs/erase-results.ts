/*
 * Erases the traces of one job's runs from the task list, the mailbox and the operation hub. The
 * task list gives the ids of the runs, and the ids for the other two are derived from them.
 */
import { operationId } from '../../../shared/daily/operations.ts'
import { mailboxTaskId } from '../../../shared/mailbox/messages.ts'
import type { TaskMailbox } from '../../mailbox/task-mailbox.ts'
import type { BackgroundTaskManager } from '../../tasks/contract/task-manager.ts'
import type { OperationHub } from '../operations/hub.ts'

export interface JobResults {
  tasks: Pick<BackgroundTaskManager, 'eraseJob' | 'list'>
  hub: Pick<OperationHub, 'acknowledge' | 'forget' | 'snapshot'>
  mailbox: Pick<TaskMailbox, 'erase'>
}

/** Deletes what the job's runs have found, and what the user was to be told of it. */
export async function eraseJobResults({ tasks, hub, mailbox }: JobResults, jobId: string): Promise<void> {
  // Collected before anything is erased, so that the later steps do not depend on what the list
  // still holds.
  const runs = tasks.list().flatMap(({ id, job }) => (job?.id === jobId ? id : []))
  const operations = runs.map((id) => operationId('background', id))
  // The closing colon keeps job `a` from matching the notices of job `ab`.
  const isOfJob = ({ id }: { id: string }) =>
    operations.includes(id) || id.startsWith(operationId('notify', `${jobId}:`))
  await tasks.eraseJob(jobId)
  mailbox.erase(runs.map((id) => mailboxTaskId('background', id)))
  for (const { id } of hub.snapshot().operations.filter(isOfJob)) hub.acknowledge(id)
  hub.forget(isOfJob)
}
