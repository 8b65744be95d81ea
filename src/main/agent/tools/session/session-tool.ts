import { agentOfRow, kindOf } from '../../../coding/agent-programs.ts'
import type { LoopTool, ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'
import type { Handles } from '../../names/handles.ts'
import type { SessionToolDeps } from './deps.ts'
import { refusal } from './gates/refusal.ts'
import { createSessionMemory, type SessionMemory } from './memory.ts'
import { agentWorking, readReply, waitIdle } from './replies.ts'
import { printed, screenOf } from './screen-text.ts'
import { type OpenSession, sendToSession } from './send.ts'
import { startAgent } from './start-agent.ts'
import { startShell } from './start-shell.ts'

function openSession(handles: Handles, { step, situation }: ToolRunContext): OpenSession | ToolReceipt {
  const id = step.target?.trim() ?? ''
  const handle = handles.get(id)
  if (handle?.kind !== 'session')
    return refusal(
      'no_session',
      `${id || 'this step'} names no open session; take a session's id from the situation`,
    )
  return { id, handle, row: situation.sessions.find((row) => row.id === id) }
}

async function readSession(
  deps: SessionToolDeps,
  memory: SessionMemory,
  context: ToolRunContext,
  { id, handle, row }: OpenSession,
): Promise<ToolReceipt> {
  const screen = await screenOf(deps, handle)
  if (screen === null) return refusal('unreadable', `what ${id} shows can't be read`, { data: { id } })
  const isAgent = agentOfRow(row ?? { kind: handle.agent ?? 'shell' }) !== undefined
  const before = memory.screenBefore(context.ask_id, id)
  if (before !== undefined) {
    const reply = await readReply(deps, context, { id, handle, isAgent }, before)
    if (reply.data?.settled === true) memory.noteReply(context.ask_id, id)
    return reply
  }
  if (isAgent && agentWorking(screen)) return waitIdle(deps, memory, context, { id, handle, isAgent }, screen)
  return { ok: true, reused: true, out: printed(id, screen), data: { id } }
}

/** Drives the shells and the coding agents in the user's terminal. */
export function sessionTool(deps: SessionToolDeps, handles: Handles): LoopTool {
  const memory = createSessionMemory(deps.home)
  const launchedAt = Date.now()

  return {
    lane: 'screen',
    gate: 'loop',

    precheck({ action, input, text }) {
      if (
        action?.trim() !== 'start' ||
        (kindOf(input.kind) ?? kindOf(input.agent)) !== 'shell' ||
        !text?.trim()
      )
        return undefined
      const out = deps.shellCheck?.(text)
      return out ? { error: 'wrong_shell', out } : undefined
    },

    async run(context) {
      const { step } = context
      const action = step.action?.trim()
      if (action === 'start') {
        const kind = kindOf(step.input.agent) ?? kindOf(step.input.kind) ?? 'shell'
        return kind === 'shell'
          ? startShell(deps, memory, handles, context)
          : startAgent(deps, memory, handles, context, kind)
      }
      const session = openSession(handles, context)
      if ('ok' in session) return session
      if (action === 'send') return sendToSession(deps, memory, launchedAt, context, session)
      if (action !== 'focus') return readSession(deps, memory, context, session)
      const { id, handle } = session
      const { ok, error } = await deps.focus(handle)
      return ok
        ? { ok, reused: true, out: `${id} is in front`, data: { id } }
        : refusal(error ?? 'focus_failed', `${id} could not be brought to the front`, { data: { id } })
    },
  }
}
