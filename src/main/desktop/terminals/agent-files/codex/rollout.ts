/*
 * Turns the text of a Codex rollout into an AgentSession. The two ends of the file are read, their
 * rows are reduced to kind, time and payload, and the session's state, question, asks and trail
 * are derived from those. The beginning supplies what is written at the start, such as the session
 * id. The end supplies what is current, and a file without a separate end uses its beginning for
 * both. Where both windows lack the project path, the model or the user's last ask, the session of
 * an earlier read fills them in.
 */
import { basename } from 'node:path'
import { JARN_FOLLOW_UP_PREFIX } from '../../../../../shared/coding/follow-up.ts'
import { withoutBrief } from '../../../../../shared/coding/hand-off-brief.ts'
import type { AgentQuestion, AgentSession } from '../../../../../shared/coding/live-work.ts'
import { ellipsize } from '../../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject, parseJson, textOr } from '../../../../../shared/util/json.ts'
import { oneLine } from '../../../../../shared/util/one-line.ts'
import { objectsOf } from '../../../../../shared/util/present.ts'
import { readText } from '../../../../storage/read-files.ts'
import { rowsOf, rowTime } from '../claude/rows.ts'
import { COMMAND_CHARS, firstQuestion, TOOL_LINE_CHARS } from '../claude/tool-calls.ts'
import { mergeTrail, type TrailEvent } from '../trail.ts'
import { codexEditStats } from './edits.ts'
import { codexToolLabel } from './tool-label.ts'

const HEAD_BYTES = 64 * 1024
const TAIL_BYTES = 256 * 1024
const ASK_CHARS = 300
const MESSAGE_CHARS = 2000
const NO_ASK = /^\s*(?:<|# AGENTS\.md instructions|\[Request interrupted|Caveat:)/i
const TURN_EVENTS = ['task_started', 'task_complete', 'turn_aborted']

/** The user's own words in a message; empty for what Codex or Jarn wrote in the user's name. */
export function humanText(value: unknown, max = 140): string {
  const text = textOr(value, '').trim()
  // Jarn's own wrapping comes off first, so NO_ASK judges the words that remain. A match discards
  // the whole message, not just its opening.
  const own = text.startsWith(JARN_FOLLOW_UP_PREFIX)
    ? text.slice(JARN_FOLLOW_UP_PREFIX.length)
    : withoutBrief(text)
  return NO_ASK.test(own) ? '' : oneLine(own, max)
}

/** The beginning and the end of a rollout. A small file is all beginning. */
export async function windows(file: string, size: number): Promise<{ head: string; tail: string }> {
  // The tail never starts inside the head, so no row is read twice. Up to 320 KiB the whole file
  // is read in one go; at 400 KiB the tail starts at 144 KiB and the 80 KiB after the head are
  // skipped.
  const tailStart = Math.max(HEAD_BYTES, size - TAIL_BYTES)
  if (tailStart === HEAD_BYTES) return { head: (await readText(file, size)) ?? '', tail: '' }
  const [head, tail] = await Promise.all([readText(file, HEAD_BYTES), readText(file, TAIL_BYTES, tailStart)])
  // The tail usually starts in the middle of a row, so everything up to its first line break is
  // dropped.
  return { head: head ?? '', tail: (tail ?? '').replace(/^[^\n]*\n/, '') }
}

interface Payload {
  /** "TYPE/PAYLOAD TYPE" */
  kind: string
  at: number
  payload: JsonObject
}

const payloadsOf = (rows: readonly JsonObject[]): Payload[] =>
  rows.map((row) => {
    // A row without a payload gets an empty one, and a payload without a type leaves the kind
    // ending in a slash, as in "turn_context/". The searches by prefix below rely on that slash.
    const payload = asObject(row.payload) ?? {}
    return { kind: `${textOr(row.type, '')}/${textOr(payload.type, '')}`, at: rowTime(row), payload }
  })

const messageText = ({ content }: JsonObject) =>
  objectsOf(content)
    .map(({ text }) => textOr(text, ''))
    .filter(Boolean)

function asksIn(entries: readonly Payload[]): string[] {
  return entries
    .filter(({ kind, payload }) => kind === 'response_item/message' && payload.role === 'user')
    .flatMap(({ payload }) => messageText(payload).map((text) => humanText(text, ASK_CHARS)))
    .filter(Boolean)
}

/**
 * Function calls carry their input as arguments, custom tool calls as input; arguments win where
 * both are text.
 */
const inputOf = ({ input, arguments: args }: JsonObject) => textOr(args, null) ?? textOr(input, '')

/** What the call asks the user: the question itself, or whether a command may leave the sandbox. */
function questionOf({ name, ...call }: JsonObject): AgentQuestion | null {
  const input = asObject(parseJson(inputOf(call))) ?? {}
  if (textOr(name, '').includes('request_user_input')) return firstQuestion(input)
  if (input.sandbox_permissions !== 'require_escalated') return null
  // The command may be a text or a list of words: both "npm publish" and ["npm", "publish"] are
  // shown as "npm publish".
  const command = [input.cmd ?? input.command].flat().join(' ')
  return { text: `May Codex run "${ellipsize(oneLine(command), COMMAND_CHARS)}"?`, options: [] }
}

/** Reads a rollout's windows. The session of an earlier read completes what they no longer show. */
export function parseRollout(
  { head, tail }: { head: string; tail: string },
  modifiedAt: number,
  previous?: AgentSession,
): AgentSession | null {
  const headRows = rowsOf(head)
  const recentRows = tail ? rowsOf(tail) : headRows
  const [first, recent] = [payloadsOf(headRows), payloadsOf(recentRows)]
  const meta = first.find(({ kind }) => kind.startsWith('session_meta/'))?.payload
  const sessionId = textOr(meta?.id, '')
  if (!sessionId) return null

  // The latest turn context wins, because the folder and model can change between turns. The
  // folder at the session's start is the last resort, after that of the previous read.
  const context = recent.findLast(({ kind }) => kind.startsWith('turn_context/'))?.payload
  const projectPath = textOr(context?.cwd, '') || previous?.projectPath || textOr(meta?.cwd, '')
  const calls = recent.filter(({ kind }) => /^response_item\/(?:function|custom_tool)_call$/.test(kind))
  const answered = new Set(
    recent.filter(({ kind }) => kind.endsWith('_call_output')).map(({ payload }) => payload.call_id),
  )
  // Finds the last turn event of any type. With none the index is -1, so turnEvent is undefined
  // and the slice for pending calls starts at the first row.
  const turnStart = recent.findLastIndex(({ payload }) => TURN_EVENTS.includes(textOr(payload.type, '')))
  const turnEvent = recent[turnStart]?.payload
  const replyIn = (entries: readonly Payload[]) => {
    const reply = entries.findLast(
      ({ kind, payload }) => kind === 'response_item/message' && payload.role === 'assistant',
    )
    // The text in the closing event takes precedence over the last assistant message. It is the
    // same for both calls of replyIn, whatever entries they pass.
    const text = textOr(turnEvent?.last_agent_message, '') || (reply && messageText(reply.payload).join('\n'))
    return (text ?? '').slice(0, MESSAGE_CHARS)
  }
  const turn = recent.slice(recent.findLastIndex(({ payload }) => payload.type === 'task_started') + 1)

  // Old versions write no turn events; the turn is then over with the agent's answer.
  const lastItem = recent.findLast(({ kind }) => kind.startsWith('response_item/'))?.payload
  // Without a turn event, a file with a tail counts as working, since the start event may lie in
  // the skipped part. A small file counts as working until its last response item comes from the
  // assistant.
  const working = turnEvent ? turnEvent.type === 'task_started' : !!tail || lastItem?.role !== 'assistant'
  // Only calls after the start of a running turn can be pending. A call that an aborted turn left
  // unanswered therefore raises no question later.
  const pending = working
    ? recent
        .slice(turnStart + 1)
        .filter((entry) => calls.includes(entry) && !answered.has(entry.payload.call_id))
    : []
  const question = pending.map(({ payload }) => questionOf(payload)).find(Boolean) ?? null
  const labelOf = ({ payload }: Payload) =>
    codexToolLabel(textOr(payload.name, ''), inputOf(payload)).slice(0, TOOL_LINE_CHARS)
  const trail = calls.map((call): TrailEvent => {
    return { at: call.at || modifiedAt, line: labelOf(call), toolUseId: '', kind: 'tool' }
  })
  const asks = asksIn(recent)
  const model = textOr(context?.model, '') || previous?.model || ''
  const editStats = codexEditStats(recentRows)
  // A question outranks work: a turn that waits for the user is still running, so turnEnded stays
  // false while the state is awaiting_input.
  const state = question ? 'awaiting_input' : working ? 'working' : 'done'
  // The oldest unanswered call is shown; if there is none, the latest call stays visible although
  // it has finished.
  const current = pending[0] ?? calls.at(-1)

  return {
    sessionId,
    agent: 'codex',
    projectPath,
    projectName: basename(projectPath) || projectPath,
    model,
    hostApp: '',
    state,
    question,
    currentTool: current ? labelOf(current) : '',
    firstUserAsk: asksIn(first)[0] ?? '',
    lastUserAsk: asks.at(-1) ?? previous?.lastUserAsk ?? asksIn(first).at(-1) ?? '',
    lastMessage: replyIn(recent),
    // A turn that was cut short has no result, though an earlier one may have.
    doneSummary: state === 'done' && turnEvent?.type !== 'turn_aborted' ? replyIn(turn) : '',
    turnEnded: !working,
    ...(meta?.source === 'exec' && { headless: true as const }),
    ...(editStats && { editStats }),
    subagents: [],
    recentActivity: mergeTrail(
      (previous?.recentActivity ?? []).map((event) => ({ toolUseId: '', ...event })),
      trail,
    ).map(({ toolUseId: _, ...event }) => event),
    startedAt: first.find(({ at }) => at)?.at ?? 0,
    updatedAt: Math.round(modifiedAt),
  }
}
