import { mailboxTaskId } from '../../../shared/mailbox/messages.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { attempt } from '../../../shared/util/attempt.ts'
import type { Crews } from '../contract/crew-hooks.ts'
import type { Redact } from '../redact.ts'
import type { TaskMailboxAccess } from './deps.ts'

interface PostsDeps {
  mailbox: TaskMailboxAccess
  redact: Redact
  crews?: Crews
}

/** Posts a task's questions and its result. A failure changes nothing: the record has both. */
export const createMailboxPosts = ({ mailbox, redact, crews }: PostsDeps) => ({
  postQuestion({ id, account, question, projectPath, goal }: BackgroundTask): void {
    if (!question) return
    attempt(() =>
      mailbox.post({
        taskId: mailboxTaskId('background', id),
        source: 'background',
        kind: 'question',
        text: question,
        account,
        data: { taskId: id, projectPath, goal: redact(goal) },
      }),
    )
  },

  /** Also closes the task's open questions, so that a late answer is told that the task has finished. */
  postResult(task: BackgroundTask): void {
    const { id, account, kind, summary, status, projectPath } = task
    if (kind !== 'agent-task') return
    attempt(() =>
      mailbox.closeTask(mailboxTaskId('background', id), redact(summary || status), {
        account,
        data: { taskId: id, status, projectPath, ...(task.crew && crews?.worker(task)?.resultData()) },
      }),
    )
  },
})
