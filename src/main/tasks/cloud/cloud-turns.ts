import type { SessionResult, WorkerSessionReply } from '../../../shared/backend/protocol/worker-session.ts'
import type {
  WorkerBlock,
  WorkerMessage,
  WorkerTurnRequest,
  WorkerTurnResponse,
} from '../../../shared/backend/protocol/worker-turn.ts'
import { MEMORY_REFERENCE_HEAD } from '../../../shared/tasks/memory-reference.ts'
import type { BackgroundTask, TaskRunner } from '../../../shared/tasks/task.ts'
import type { WorkerToolName } from '../../../shared/tasks/worker-tools/table.ts'
import { asObject, textOr } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import type { WorkerTurn } from '../worker/options.ts'
import { BackgroundTurnError } from '../worker/turns/turn-error.ts'
import { defaultHostNotes } from './host-notes.ts'
import { plainReason } from './plain-reason.ts'
import { resumeSummary } from './resume-summary.ts'
import { type CallSession, SessionOver } from './session-client.ts'
import { type SessionStart, startSession } from './start-session.ts'

const POLLS_MAX = 400
const GOAL_CHARS = 8000
const NOTES_CHARS = 16_000
const SPOKEN_CHARS = 300
const TIMED_OUT = 504
const RESEARCH_TOOL: WorkerToolName = 'delegate_research'
const CONTINUE = 'Continue with the task.'
const NO_REPORT = 'The background task ended without a report. Review the task for what was done.'
const FALLBACK_MODEL = 'claude-haiku-5-5'
const EARLIER = 'Earlier progress on this task, from a previous run (verify before relying on it):'
const ROOT = /Project root: (.+?)\. Use this absolute root/

interface TaskSession {
  provider: TaskRunner['provider']
  id: string
  /** The calls that the session has handed out. It takes results for no other. */
  handed: Set<string>
  /** What it got of the last message. A turn that is tried again sends only the rest, which may have grown. */
  sent: { messages: number; results: number; texts: number }
  /** The budget could not be raised, so the next message raises it. */
  raise: boolean
  reported?: { text: string; spoken: string }
}

interface CloudTurnsDeps {
  call: CallSession
  /** Takes the turns of tasks that the cloud service does not run. */
  local: WorkerTurn
  /** `reason` is in words, and `code` the service's own. */
  onProvider(taskId: string, provider: TaskRunner['provider'], reason?: string, code?: string): void
  taskOf(taskId: string): Pick<BackgroundTask, 'askId' | 'runner'> | undefined
  /** The install's own id. */
  deviceId(): Promise<string>
}

const blocksOf = (message: WorkerMessage | undefined): WorkerBlock[] =>
  typeof message?.content === 'string' ? [{ type: 'text', text: message.content }] : (message?.content ?? [])

/** The saved memories that the worker adds to every turn. A session gets them once, at its start. */
const isReference = ({ text }: WorkerBlock): boolean =>
  typeof text === 'string' && text.startsWith(MEMORY_REFERENCE_HEAD)

const textsOf = (message: WorkerMessage | undefined): string =>
  blocksOf(message)
    .filter((block) => block.type === 'text' && !isReference(block))
    .map(({ text }) => textOr(text, ''))
    .join('\n\n')

/** What the last message has for the session: the results of its calls, and what else it must be told. */
function splitTail(messages: readonly WorkerMessage[], handed: ReadonlySet<string>) {
  const last = messages.at(-1)
  const blocks = last?.role === 'user' ? blocksOf(last).filter((block) => !isReference(block)) : []
  const results: SessionResult[] = []
  const texts: string[] = []
  for (const { type, text, tool_use_id: id, content, is_error: isError } of blocks) {
    if (type === 'text' && typeof text === 'string' && text.trim()) texts.push(text)
    if (type !== 'tool_result' || typeof id !== 'string') continue
    const given =
      typeof content === 'string' || Array.isArray(content) ? content : JSON.stringify(content ?? '')
    if (handed.has(id))
      results.push({ id, content: given, ...(isError === true && { isError }) } as SessionResult)
    // The session never asked for it, such as the result of a call that ran on over a restart.
    else
      texts.push(`Result of an earlier call:\n${typeof given === 'string' ? given : JSON.stringify(given)}`)
  }
  return { results, texts }
}

function countsOf(messages: readonly WorkerMessage[], handed: ReadonlySet<string>): TaskSession['sent'] {
  const { results, texts } = splitTail(messages, handed)
  return { messages: messages.length, results: results.length, texts: texts.length }
}

function usageOf({ usage }: WorkerSessionReply): WorkerTurnResponse['usage'] {
  const { inputTokens, outputTokens, costUsd } = usage ?? {}
  const counts = [inputTokens, outputTokens, costUsd]
  const isWhole = counts.every((count) => typeof count === 'number' && Number.isFinite(count) && count >= 0)
  return isWhole
    ? { inputTokens: inputTokens!, outputTokens: outputTokens!, costUsd: costUsd! }
    : { inputTokens: 0, outputTokens: 0, costUsd: 0 }
}

/** Runs the model turns of background tasks as sessions of a cloud service, if the account has one. */
export function createManagedSessionDriver({ call, local, onProvider, taskOf, deviceId }: CloudTurnsDeps) {
  const sessions = new Map<string, TaskSession>()
  /** The service has no such sessions, so no further task asks for one. */
  let isAbsent = false
  const log = (taskId: string, line: string) => console.log(`[jarn-managed] task ${taskId} ${line}`)

  /** Research takes a further cloud session, so the other turns do not offer it. */
  const takeLocally: WorkerTurn = ({ tools = [], ...request }, signal) =>
    local({ ...request, tools: tools.filter((name) => name !== RESEARCH_TOOL) }, signal)

  async function startOf(request: WorkerTurnRequest): Promise<SessionStart> {
    const { taskId, goal, messages, tools = [], instructionBundle } = request
    const history = messages.length > 1 ? resumeSummary(messages) : ''
    // What the user wrote while the task waited follows the opening.
    const opening = textsOf(messages[0])
    const latest = messages.length > 1 ? textsOf(messages.at(-1)) : ''
    const memories = textOr(blocksOf(messages.at(-1)).find(isReference)?.text, '')
    const notes = [defaultHostNotes(request), opening.replace(goal, '').trim(), latest, memories]
      .filter(Boolean)
      .join('\n\n')
    const projectRoot = ROOT.exec(opening)?.[1]
    const askId = taskOf(taskId)?.askId
    const device = await deviceId().catch(() => '')
    return {
      op: 'start',
      role: 'worker',
      taskId,
      goal: (history ? `${goal}\n\n${EARLIER}\n${history}` : goal).slice(0, GOAL_CHARS),
      tools: [...tools],
      ...(askId && { askId }),
      ...(request.resourceTools && { resourceTools: true }),
      ...(request.resourceTools && request.desktopTools && { desktopTools: true }),
      ...(request.connectorTools?.length && {
        connectorTools: request.connectorTools,
        ...(request.hotTools && { hotTools: request.hotTools }),
        ...(request.attachTools && { attachTools: true }),
      }),
      ...(instructionBundle && instructionBundle.files.length > 0 && { instructionBundle }),
      ...(request.browserMode && { browserMode: request.browserMode }),
      ...(notes && { hostNotes: notes.slice(0, NOTES_CHARS) }),
      ...(device && { deviceId: device }),
      ...(projectRoot && { projectRoot }),
    }
  }

  /** Waits until the session wants something or has ended. */
  async function settled(
    taskId: string,
    session: TaskSession,
    given: WorkerSessionReply,
    signal: AbortSignal,
  ): Promise<WorkerSessionReply> {
    let reply = given
    for (let polls = 0; reply.status === 'running' || reply.status === 'budget_reached'; polls++) {
      signal.throwIfAborted()
      if (polls >= POLLS_MAX)
        throw new BackgroundTurnError('The cloud agent is still working. Its turn took too long.', {
          status: TIMED_OUT,
          retryable: true,
        })
      if (reply.status === 'running') {
        reply = await call({ op: 'segment', taskId }, signal)
        continue
      }
      session.raise = true
      log(
        taskId,
        `session ${session.id} reached its platform budget (${reply.listCostCents ?? '?'} cents); raising with the next send`,
      )
      reply = await call({ op: 'message', taskId, text: CONTINUE, raiseBudget: true }, signal)
      session.raise = false
    }
    return reply
  }

  function spokenOf({ spoken, text = '' }: WorkerSessionReply, session: TaskSession): string | undefined {
    const said = textOr(spoken, '').trim().slice(0, SPOKEN_CHARS)
    if (!said) return session.reported?.text === text ? session.reported.spoken : undefined
    if (text) session.reported = { text, spoken: said }
    return said
  }

  function responseOf(taskId: string, session: TaskSession, reply: WorkerSessionReply): WorkerTurnResponse {
    const { status, calls = [], error } = reply
    const text = textOr(reply.text, '')
    const content: WorkerBlock[] = text.trim() ? [{ type: 'text', text }] : []
    const common = { model: textOr(reply.model, '') || FALLBACK_MODEL, usage: usageOf(reply) }
    if (status === 'tool_use' && calls.length > 0) {
      for (const { id } of calls) session.handed.add(id)
      log(taskId, `session ${session.id} wants ${calls.map(({ name }) => name).join(', ')}`)
      const uses = calls.map(({ id, name, input }) => ({
        type: 'tool_use',
        id,
        name,
        input: asObject(input) ?? {},
      }))
      return { content: [...content, ...uses], stopReason: 'tool_use', ...common }
    }
    if (status === 'terminated') {
      sessions.delete(taskId)
      if (reply.canceled) throw new Error('Canceled')
      log(taskId, `session ${session.id} terminated: ${error || 'no reason'}`)
      if (error || content.length === 0)
        throw new Error(
          error ? `The background agent stopped: ${error}` : 'The background agent stopped without a report.',
        )
      return { content, stopReason: 'end_turn', ...common }
    }
    log(taskId, `session ${session.id} finished (${reply.outcome || 'no outcome'})`)
    const spoken = spokenOf(reply, session)
    return {
      content: content.length > 0 ? content : [{ type: 'text', text: NO_REPORT }],
      stopReason: 'end_turn',
      ...common,
      ...(spoken && { spoken }),
    }
  }

  async function quietly(taskId: string, op: 'cancel' | 'delete', sessionId = ''): Promise<void> {
    try {
      await call({ op, taskId })
      log(taskId, `session ${sessionId || '?'} ${op === 'cancel' ? 'canceled' : 'deleted'}`)
    } catch (error) {
      if (!(error instanceof SessionOver)) log(taskId, `${op} failed: ${messageOf(error)}`)
    }
  }

  async function begin(request: WorkerTurnRequest, signal: AbortSignal) {
    const { taskId } = request
    const reply = await startSession(call, await startOf(request), signal).catch((error) => {
      // The service may have begun the session all the same.
      if (signal.aborted) void quietly(taskId, 'cancel')
      throw error
    })
    const { provider, reason: code = '', sessionId = '' } = reply
    const session: TaskSession = {
      provider,
      id: sessionId,
      handed: new Set(),
      sent: countsOf(request.messages, new Set()),
      raise: false,
    }
    sessions.set(taskId, session)
    if (provider === 'local' && code === 'not_configured' && !isAbsent) {
      isAbsent = true
      log(taskId, `runs locally, as all tasks will: ${plainReason(code)}`)
    }
    onProvider(taskId, provider, plainReason(code), code)
    return { session, reply }
  }

  /** Sends what the worker has for the session, and returns the session's reply. */
  async function send({ taskId, messages }: WorkerTurnRequest, session: TaskSession, signal: AbortSignal) {
    const isKnown = session.sent.messages === messages.length
    const sent = isKnown ? session.sent : { messages: messages.length, results: 0, texts: 0 }
    const tail = splitTail(messages, session.handed)
    const results = tail.results.slice(sent.results)
    const texts = tail.texts.slice(sent.texts)
    if (isKnown && results.length === 0 && texts.length === 0 && !session.raise)
      return call({ op: 'segment', taskId }, signal)
    let reply: WorkerSessionReply | undefined
    if (results.length > 0) {
      reply = await call({ op: 'tool_result', taskId, results }, signal)
      session.sent = { ...sent, results: tail.results.length }
    }
    if (texts.length > 0 || !reply || session.raise) {
      const raiseBudget = session.raise
      const text = texts.join('\n\n') || CONTINUE
      reply = await call({ op: 'message', taskId, text, ...(raiseBudget && { raiseBudget }) }, signal)
      session.sent = countsOf(messages, session.handed)
      session.raise = false
    }
    return reply
  }

  const turn: WorkerTurn = async (request, signal) => {
    const { taskId, crew } = request
    const known = sessions.get(taskId)
    // The workers of a crew share one copy and one plan, which a session of the service does not know.
    if (crew || isAbsent || known?.provider === 'local') {
      if (!known) onProvider(taskId, 'local')
      return takeLocally(request, signal)
    }
    try {
      const { session, reply } = known
        ? { session: known, reply: await send(request, known, signal) }
        : await begin(request, signal)
      if (session.provider === 'local') return await takeLocally(request, signal)
      return responseOf(taskId, session, await settled(taskId, session, reply, signal))
    } catch (error) {
      // The next attempt starts a new session with a summary of the progress.
      if (!(error instanceof SessionOver)) throw error
      sessions.delete(taskId)
      throw new BackgroundTurnError(error.message, { retryable: true })
    }
  }

  /** Ends the task's session. Never rejects. */
  async function end(taskId: string, op: 'cancel' | 'delete'): Promise<void> {
    const session = sessions.get(taskId)
    // The service keeps the conversation of a session that has ended, also over a restart of this application.
    const provider = session?.provider ?? (op === 'delete' ? taskOf(taskId)?.runner?.provider : undefined)
    // A later turn begins a new session.
    if (provider === 'managed' || op === 'delete') sessions.delete(taskId)
    if (provider === 'managed') await quietly(taskId, op, session?.id)
  }

  return {
    turn,
    cancel: (taskId: string) => end(taskId, 'cancel'),
    clear: (taskId: string) => end(taskId, 'delete'),
  }
}
