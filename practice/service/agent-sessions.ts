/*
 * Plays the cloud service that runs agent sessions. A researcher's request is answered at once
 * from the practice sites, while a worker's start opens a conversation that later requests for the
 * same task continue. Messages and tool results are only added to it. The model is called when a
 * segment is asked for, and its answer joins the conversation before the reply goes out.
 */
import { randomUUID } from 'node:crypto'
import type { z } from 'zod'
import { Refusal } from '../../service/http/refusal.ts'
import type {
  WorkerSessionReply,
  WorkerSessionRequest,
} from '../../src/shared/backend/protocol/worker-session.ts'
import type {
  WorkerMessage,
  WorkerTurnRequest,
  WorkerTurnResponse,
} from '../../src/shared/backend/protocol/worker-turn.ts'
import { searchSites } from '../search/server.ts'

type Request = z.output<typeof WorkerSessionRequest>
type TakeTurn = (turn: WorkerTurnRequest) => Promise<WorkerTurnResponse>

interface Session {
  id: string
  start: Request & { op: 'start'; role: 'worker' }
  messages: WorkerMessage[]
}

/** The researcher reads the practice sites and answers with the passages that fit. */
async function answerOf({
  goal,
  allowedDomains,
}: Request & { op: 'start'; role: 'researcher' }): Promise<string> {
  const pages = await searchSites({ query: goal, numResults: 3 })
  return pages
    .filter(({ url }) => !allowedDomains || allowedDomains.includes(new URL(url).hostname))
    .map(({ url, highlights }) => `${highlights.join(' ')} (${url})`)
    .join('\n')
}

export type AgentSessions = ReturnType<typeof createAgentSessions>

/** The cloud service's sessions. Each keeps its conversation, and takes its turns with the practice model. */
export function createAgentSessions() {
  // The key is the task's id, not the session's, which appears in replies alone. Starting a worker
  // again for a task replaces its conversation.
  const sessions = new Map<string, Session>()

  /** One turn of the model as the session's reply. */
  async function run({ id, start, messages }: Session, takeTurn: TakeTurn): Promise<WorkerSessionReply> {
    const { content, model, usage } = await takeTurn({ ...start, messages })
    // Kept before the calls are handed out, because the tool results that follow refer to the ids
    // in this message.
    messages.push({ role: 'assistant', content })
    const calls = content.flatMap((block) =>
      block.type === 'tool_use'
        ? [{ id: String(block.id), name: String(block.name), input: block.input as Record<string, unknown> }]
        : [],
    )
    const text = content.map((block) => (block.type === 'text' ? String(block.text) : '')).join('')
    // A single call is enough to make the caller owe results. Without one the turn is over.
    const status = calls.length > 0 ? 'tool_use' : 'end_turn'
    return { provider: 'managed', sessionId: id, status, calls, text, model, usage }
  }

  return async function answer(request: Request, takeTurn: TakeTurn): Promise<WorkerSessionReply> {
    const { taskId } = request
    // Finished within this reply, so no session is stored for it.
    if (request.op === 'start' && request.role === 'researcher')
      return {
        provider: 'managed',
        sessionId: randomUUID(),
        status: 'end_turn',
        text: await answerOf(request),
      }
    if (request.op === 'start') {
      const content = [request.goal, request.hostNotes].filter(Boolean).join('\n\n')
      const session = { id: randomUUID(), start: request, messages: [{ role: 'user' as const, content }] }
      sessions.set(taskId, session)
      return { provider: 'managed', sessionId: session.id, status: 'running' }
    }
    const session = sessions.get(taskId)
    // Also the answer for a task whose session has been ended below.
    if (!session) throw new Refusal(410, 'session_over', 'There is no such session.')
    const say = (content: WorkerMessage['content']) => void session.messages.push({ role: 'user', content })
    switch (request.op) {
      case 'segment':
        // The one operation that reaches the model. It sees what the others have added since the
        // last turn.
        return run(session, takeTurn)
      case 'message':
        say(request.text)
        break
      case 'tool_result':
        say(
          request.results.map(({ id, isError, content }) => ({
            type: 'tool_result',
            tool_use_id: id,
            content,
            ...(isError && { is_error: true }),
          })),
        )
        break
      // The remaining operation ends the session and forgets its conversation.
      default:
        sessions.delete(taskId)
        return { provider: 'managed', sessionId: session.id, status: 'terminated', canceled: true }
    }
    return { provider: 'managed', sessionId: session.id, status: 'running' }
  }
}
