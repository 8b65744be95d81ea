import { join } from 'node:path'
import type { AgentSession } from '../../../shared/coding/live-work.ts'
import { asObject, type JsonObject, textOr } from '../../../shared/util/json.ts'
import { objectsOf } from '../../../shared/util/present.ts'
import { claudeProjectsRoot } from '../../desktop/terminals/agent-files/claude/project-folders.ts'
import { partsOf, rowsOf, rowTime } from '../../desktop/terminals/agent-files/claude/rows.ts'
import { codexHome, rolloutDays } from '../../desktop/terminals/agent-files/codex/rollout-files.ts'
import { entriesOf, readText, statusOf } from '../../storage/read-files.ts'

const TAIL_BYTES = 256 * 1024
const MESSAGE_CHARS = 12_000
const SESSION_ID = /^[\da-f-]{8,64}$/i

/** The last answer of a coding agent's turn. Its text is untrusted. */
export interface AgentFinalReply {
  text: string
  at: number
  /** Stays the same when the transcript is read again. */
  key: string
  /** The agent's working folder; empty when unknown. */
  cwd: string
}

interface Found {
  text: string
  at: number
  id: string
}

const textsOf = (blocks: readonly JsonObject[], types: readonly string[]): string =>
  blocks
    .filter(({ type }) => types.includes(textOr(type, '')))
    .map(({ text }) => textOr(text, ''))
    .join('\n')
    .trim()

const replyOf = ({ text, at, id }: Found, cwd: string): AgentFinalReply | null =>
  text ? { text: text.slice(0, MESSAGE_CHARS).trim(), at, key: id || `t${at}`, cwd } : null

/** Claude Code writes a reply as several rows with the same message id. */
export function claudeFinalReply(rows: readonly JsonObject[]): AgentFinalReply | null {
  const found: Found = { text: '', at: 0, id: '' }
  for (const row of rows.toReversed()) {
    if (row.isSidechain === true || (row.type !== 'assistant' && row.type !== 'user')) continue
    if (row.type === 'user') {
      if (row.isMeta === true) continue
      break
    }
    const parts = partsOf(row)
    // A turn that ended on a call is not over.
    if (parts.some(({ type }) => type === 'tool_use')) {
      if (!found.text) return null
      break
    }
    const id = textOr(asObject(row.message)?.id, '')
    if (found.text && id && id !== found.id) break
    found.id ||= id
    found.at ||= rowTime(row)
    const text = textsOf(parts, ['text'])
    if (text) found.text = found.text ? `${text}\n${found.text}` : text
    if (!id) break
  }
  return replyOf(found, textOr(rows.findLast(({ cwd }) => typeof cwd === 'string')?.cwd, ''))
}

const TURN_NOT_OVER = ['user_message', 'task_started', 'turn_aborted']

export function codexFinalReply(rows: readonly JsonObject[]): AgentFinalReply | null {
  const payloadOf = (row: JsonObject | undefined) => asObject(row?.payload) ?? {}
  const context = rows.findLast(
    (row) =>
      (row.type === 'turn_context' || row.type === 'session_meta') && typeof payloadOf(row).cwd === 'string',
  )
  const cwd = textOr(payloadOf(context).cwd, '')
  for (const row of rows.toReversed()) {
    const payload = payloadOf(row)
    const kind = textOr(payload.type, '')
    if (row.type === 'event_msg') {
      if (TURN_NOT_OVER.includes(kind)) return null
      const text = kind === 'task_complete' ? textOr(payload.last_agent_message, '').trim() : ''
      if (text) return replyOf({ text, at: rowTime(row), id: textOr(payload.turn_id, '') }, cwd)
    } else if (row.type === 'response_item' && kind === 'message') {
      if (payload.role === 'user') return null
      const isFinal = payload.role === 'assistant' && payload.phase === 'final_answer'
      const text = isFinal ? textsOf(objectsOf(payload.content), ['output_text', 'text']) : ''
      if (text) return replyOf({ text, at: rowTime(row), id: textOr(payload.id, '') }, cwd)
    }
  }
  return null
}

async function claudeTranscriptFile(sessionId: string, home: string): Promise<string | null> {
  const root = claudeProjectsRoot(home)
  for (const { name } of await entriesOf(root)) {
    const file = join(root, name, `${sessionId}.jsonl`)
    if ((await statusOf(file))?.isFile()) return file
  }
  return null
}

/** The newest one, since a resumed session continues in another file. */
async function codexTranscriptFile(sessionId: string, home: string): Promise<string | null> {
  for await (const files of rolloutDays(join(codexHome(home), 'sessions'))) {
    const file = files.find((path) => path.toLowerCase().endsWith(`${sessionId.toLowerCase()}.jsonl`))
    if (file) return file
  }
  return null
}

/**
 * Returns the reader of the final replies. It returns null for a turn that is not over or that ended in a folder which
 * the user has blocked, and never rejects.
 */
export const createReplyReader =
  (home: string, isBlockedPath: (path: string) => boolean) =>
  async ({
    agent,
    sessionId,
  }: Pick<AgentSession, 'agent' | 'sessionId'>): Promise<AgentFinalReply | null> => {
    if (!SESSION_ID.test(sessionId)) return null
    const isCodex = agent === 'codex'
    const file = await (isCodex ? codexTranscriptFile : claudeTranscriptFile)(sessionId, home)
    const size = (file && (await statusOf(file))?.size) || 0
    const text = file && (await readText(file, TAIL_BYTES, Math.max(0, size - TAIL_BYTES)))
    const reply = text ? (isCodex ? codexFinalReply : claudeFinalReply)(rowsOf(text)) : null
    return reply?.cwd && isBlockedPath(reply.cwd) ? null : reply
  }
