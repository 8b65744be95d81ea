/*
 * Mirrors the state of the coding-agent sessions into the task mailbox, each under a task id built
 * from its session id. A session that waits with a question posts it; in another case its open
 * questions are answered first, and a finished session then posts its summary. Once the sessions
 * are through, the open questions of delegated tasks that the list no longer holds are answered
 * too. Nothing is remembered here between calls: the newest messages in the mailbox decide whether
 * something is posted again.
 */
import type { AgentSession } from '../../../shared/coding/live-work.ts'
import { mailboxTaskId, mailboxTaskRef } from '../../../shared/mailbox/messages.ts'
import { runSteps } from '../../../shared/util/run-steps.ts'
import type { TaskMailbox } from '../../mailbox/task-mailbox.ts'

type Mailbox = Pick<TaskMailbox, 'openQuestions' | 'list' | 'post'>

function syncSession(mailbox: Mailbox, session: AgentSession): void {
  const { sessionId, agent, projectPath, hostApp, state, question, doneSummary } = session
  const taskId = mailboxTaskId('delegated', sessionId)
  const data = { sessionId, agent, projectPath, hostApp }
  const newest = (kind: 'question' | 'result') => mailbox.list(taskId, { kinds: [kind], limit: 1 }).at(-1)

  if (state === 'awaiting_input' && question) {
    const options = question.options.map(({ label }) => label)
    // The options belong to the key, so the same text with other options counts as a new question.
    const questionKey = JSON.stringify([question.text, options])
    const known = newest('question')
    // The agent may ask the same again after its first question was answered in the terminal.
    if (known?.data?.questionKey === questionKey && known.answeredBy !== 'system') return
    mailbox.post({
      taskId,
      source: 'delegated',
      kind: 'question',
      text: question.text,
      options,
      data: { ...data, questionKey },
    })
    return
  }
  // A session that waits without a question also gets here.
  if (mailbox.openQuestions(taskId).length > 0)
    mailbox.post({ taskId, source: 'system', kind: 'answer', text: 'Resolved in the terminal.' })
  const result = doneSummary.trim()
  // Only the newest result is compared: the summaries A, B, A give three messages.
  if (state === 'done' && result && newest('result')?.text !== result)
    mailbox.post({ taskId, source: 'delegated', kind: 'result', text: result, data })
}

/** Closes the questions of agents that have ended, which no answer would reach. */
function closeEnded(mailbox: Mailbox, sessions: readonly AgentSession[]): void {
  // A task with several open questions gets one answer. An empty session list closes those of all
  // delegated tasks.
  const waiting = new Set(mailbox.openQuestions().map(({ taskId }) => taskId))
  for (const taskId of waiting) {
    const { owner, id } = mailboxTaskRef(taskId)
    if (owner !== 'delegated' || sessions.some(({ sessionId }) => sessionId === id)) continue
    mailbox.post({ taskId, source: 'system', kind: 'answer', text: 'The agent has ended.' })
  }
}

/** Shows the sessions' open questions and results where the user answers Jarn's own. */
export function syncSessionMailbox(mailbox: Mailbox, sessions: readonly AgentSession[]): void {
  for (const session of sessions) runSteps('mirroring a session', () => syncSession(mailbox, session))
  closeEnded(mailbox, sessions)
}
