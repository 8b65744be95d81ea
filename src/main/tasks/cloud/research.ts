/*
 * Has a separate cloud session answer one question and returns its text. The session starts under
 * an id derived from the parent task's, and a loop then judges each reply and requests the next
 * until the session ends. Tool calls met on the way are answered with refusals, so the session can
 * go on without them. Any ending but a normal finish rejects, and a session that was started in
 * the cloud is asked to be deleted either way.
 */
import { randomUUID } from 'node:crypto'
import type { SessionResult, WorkerSessionReply } from '../../../shared/backend/protocol/worker-session.ts'
import { RESEARCH_DOMAINS_MAX } from '../../../shared/backend/protocol/worker-session.ts'
import { textOr } from '../../../shared/util/json.ts'
import type { CallSession } from './session-client.ts'
import { startSession } from './start-session.ts'

const POLLS_MAX = 400
const UNAVAILABLE = 'Research is not available right now; answer from project evidence or ask the user.'
const NO_USER =
  'No user is available during research. Answer from the sources you have and state what remains open.'

/** The researcher uses only what the service itself gives it. */
const refusalOf = ({ id, name }: { id: string; name: string }): SessionResult => ({
  id,
  isError: true,
  content: name === 'ask_user' ? NO_USER : `The tool ${name} is not available to the researcher.`,
})

export type Research = (
  parentTaskId: string,
  question: string,
  /** The only sites to use; any when there are none. */
  allowedDomains: readonly string[],
  signal: AbortSignal,
) => Promise<string>

interface ResearchDeps {
  call: CallSession
  /** The ask from which the task came. */
  askIdOf(taskId: string): string | undefined
}

/** Returns the function that has a further cloud session answer a question for a task, from the web. */
export function createResearch({ call, askIdOf }: ResearchDeps): Research {
  async function answerOf(taskId: string, started: WorkerSessionReply, signal: AbortSignal): Promise<string> {
    let reply = started
    // The reply to the start is judged first, so a session that ended at once costs no further
    // request. At most 400 requests follow it.
    for (let polls = 0; polls < POLLS_MAX; polls++) {
      signal.throwIfAborted()
      const { status, calls = [], error, listCostCents = 0 } = reply
      if (status === 'end_turn')
        return textOr(reply.text, '').trim() || 'The researcher found nothing conclusive.'
      if (status === 'terminated')
        throw new Error(error ? `Research stopped: ${error}` : 'Research stopped without a report.')
      if (status === 'budget_reached')
        throw new Error(
          `Research stopped at its $${(listCostCents / 100).toFixed(2)} cost net without a conclusion.`,
        )
      // Every pending call gets its refusal in one request. A tool_use reply without calls has
      // nothing to answer, so it is polled like a running one.
      reply =
        status === 'tool_use' && calls.length > 0
          ? await call({ op: 'tool_result', taskId, results: calls.map(refusalOf) }, signal)
          : await call({ op: 'segment', taskId }, signal)
    }
    throw new Error('Research did not finish.')
  }

  return async (parentTaskId, question, allowedDomains, signal) => {
    // Later requests name the session by this id alone, so it must differ from the parent's id and
    // from that of other research for the same task.
    const taskId = `${parentTaskId}:research:${randomUUID().slice(0, 8)}`
    const askId = askIdOf(parentTaskId)
    const domains = allowedDomains.slice(0, RESEARCH_DOMAINS_MAX)
    const started = await startSession(
      call,
      {
        op: 'start',
        role: 'researcher',
        taskId,
        parentTaskId,
        goal: question,
        ...(askId && { askId }),
        ...(domains.length > 0 && { allowedDomains: domains }),
      },
      signal,
    )
    // With a local provider there is no cloud session to poll or delete, so this throws before the
    // try begins.
    if (started.provider === 'local') throw new Error(UNAVAILABLE)
    console.log(`[jarn-managed] research ${taskId} session ${started.sessionId ?? '?'}`)
    try {
      // The await matters: without it the finally block would send the delete while the answer is
      // still being polled. The delete itself gets no signal, so it also goes out after an abort.
      return await answerOf(taskId, started, signal)
    } finally {
      // Nothing else knows this session, so the service would keep it for ever.
      call({ op: 'delete', taskId }).catch(() => {})
    }
  }
}
