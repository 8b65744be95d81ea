/*
 * Carries out one step of an ask on a shell or a coding agent in the terminal. A start goes to
 * `startShell` or `startAgent`; other actions first need a target id that belongs to a session.
 * The memory made with the tool is shared by its steps and keyed by ask, so a read that follows a
 * send in the same ask returns the reply instead of the whole screen. `precheck` judges a shell
 * line ahead of the run and reports only a refusal.
 */
import type { LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import type { SessionRow, Situation } from '../../../../shared/loop/situation.ts'
import { agentName, agentOfRow, kindOf } from '../../../coding/agent-programs.ts'
import type { LoopTool, ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'
import type { Handles } from '../../names/handles.ts'
import { lastSegment } from '../../names/path-key.ts'
import type { SessionToolDeps } from './deps.ts'
import { startFolder } from './folder.ts'
import { refusal } from './gates/refusal.ts'
import { judgeLine } from './gates/shell-gate.ts'
import { isInterrupt } from './interrupt.ts'
import { createSessionMemory, type SessionMemory } from './memory.ts'
import { agentWorking, readReply, waitIdle } from './replies.ts'
import { printed, screenOf } from './screen-text.ts'
import { type OpenSession, sendToSession } from './send.ts'
import { startAgent } from './start-agent.ts'
import { startShell } from './start-shell.ts'

/** The sessions that the ask has read. After a failed reading, those whose ids are still in use from the last ask. */
function openRows(handles: Handles, { sessions, manifest }: Situation): readonly SessionRow[] {
  // A manifest without an entry for the sessions counts as a good reading. Only an entry with `ok`
  // false leads to the fallback below.
  if (manifest.every(({ part, ok }) => ok || part !== 'sessions')) return sessions
  return handles.liveIds().flatMap((id) => {
    const handle = handles.get(id)
    if (handle?.kind !== 'session') return []
    const { app, agent = 'shell', cwd } = handle
    // A handle without a folder gives a row with neither `cwd` nor `project`, so no empty project
    // name can be compared with the user's words.
    return { id, app, kind: agent, state: 'open', ...(cwd && { cwd, project: lastSegment(cwd) }) }
  })
}

type SessionAsk = Pick<ToolRunContext, 'ask_id' | 'step' | 'situation' | 'interpretation'>

/**
 * The agent goes before the kind, and a step that gives neither starts a shell.
 */
const startedKind = ({ input }: LoopStep) => kindOf(input.agent) ?? kindOf(input.kind) ?? 'shell'

function openSession(handles: Handles, { step, situation }: SessionAsk): OpenSession | undefined {
  const id = step.target?.trim() ?? ''
  const handle = handles.get(id)
  if (handle?.kind !== 'session') return undefined
  // The handle alone proves that the id is a session. The row can be missing, and then the agent
  // is worked out from the handle.
  const rows = openRows(handles, situation)
  const row = rows.find((each) => each.id === id)
  return { id, handle, row, rows, agent: agentOfRow(row ?? { kind: handle.agent ?? 'shell' }) }
}

async function readSession(
  deps: SessionToolDeps,
  memory: SessionMemory,
  context: ToolRunContext,
  session: OpenSession,
): Promise<ToolReceipt> {
  const { ask_id: askId } = context
  const { id, agent, handle } = session
  // Only a shell with a tty can be found ended here. It is a function because the answer can
  // change while a reply is awaited, so it is asked again after that.
  const hasEnded = async () => !agent && !!handle.tty && (await deps.tabIdle(handle.tty))
  // Before the read, so that the text holds the end.
  if (await hasEnded()) deps.work(askId).noteEnded(handle.tty!)
  const screen = await screenOf(deps, handle)
  if (screen === null) return refusal('unreadable', `what ${id} shows can't be read`, { data: { id } })
  // A stored screen means that this ask has already sent something to the session, so only what
  // came after it is returned.
  const before = memory.screenBefore(askId, id)
  if (before !== undefined) {
    const reply = await readReply(deps, context, session, before)
    if (reply.data?.settled === true) {
      // Only a settled reply is recorded. An unsettled one leaves the memory as it is for the next
      // read.
      memory.noteReply(askId, id)
      if (await hasEnded()) deps.work(askId).noteEnded(handle.tty!)
    }
    return reply
  }
  // Nothing was sent in this ask, but the agent is writing, so its screen is awaited rather than
  // returned half done.
  if (agent && agentWorking(screen)) return waitIdle(deps, memory, context, session, screen)
  return { ok: true, reused: true, out: printed(id, screen), data: { id } }
}

/** Drives the shells and the coding agents in the user's terminal. */
export function sessionTool(deps: SessionToolDeps, handles: Handles): LoopTool {
  const memory = createSessionMemory(deps.home)
  const launchedAt = Date.now()

  async function focus({ id, handle }: OpenSession): Promise<ToolReceipt> {
    const { ok, error = 'focus_failed' } = await deps.focus(handle)
    return ok
      ? { ok, reused: true, out: `${id} is in front`, data: { id } }
      : refusal(error, `${id} could not be brought to the front`, { data: { id } })
  }

  /** The folder in which a step's line would run; undefined when no shell gets it. */
  async function shellFolder(context: SessionAsk): Promise<string | undefined> {
    const { step, ask_id: askId } = context
    const action = step.action?.trim()
    if (action === 'start' && startedKind(step) === 'shell') {
      const folder = await startFolder(deps, context, false)
      // When no folder can be settled the result is undefined, which leaves it to the run to
      // report why.
      return typeof folder === 'string' ? folder : undefined
    }
    const session = action === 'send' ? openSession(handles, context) : undefined
    if (!session || session.agent) return undefined
    const { tty, cwd = '' } = session.handle
    // With a tty the current folder is looked up, since the user may have changed it. Without one
    // the recorded folder has to do, or an empty string if there is none.
    return tty ? deps.work(askId).folderOf({ tty, cwd }) : cwd
  }

  return {
    lane: 'screen',
    gate: 'loop',

    async precheck(step, ask) {
      // An interrupt such as "ctrl+c" is a key and not a command, so it is emptied here and skips
      // the judgement.
      const line = isInterrupt(step.text) ? '' : step.text?.trim()
      const folder = line && (await shellFolder({ step, ...ask }))
      // An empty line makes `folder` an empty string too, so the type check alone would let it
      // through. An empty folder with a real line is still judged.
      if (typeof folder !== 'string' || !line) return undefined
      const { refused } = await judgeLine(deps, ask, line, folder)
      // A line that merely needs a yes passes here without a result.
      return refused && { error: refused.error!, out: refused.out! }
    },

    async run(context) {
      const { step } = context
      const action = step.action?.trim()
      if (action === 'start') {
        const kind = startedKind(step)
        return kind === 'shell'
          ? startShell(deps, memory, handles, context)
          : startAgent(deps, memory, handles, context, kind)
      }
      // This comes after the start branch because a start may name no open session.
      const session = openSession(handles, context)
      if (!session)
        return refusal(
          'no_session',
          `${step.target || 'this step'} names no open session; take a session's id from the situation`,
        )
      if (action === 'focus') return focus(session)
      // An action other than "send" ends up as a read, including a missing one, so an unknown
      // action never types anything.
      const receipt = await (action === 'send'
        ? sendToSession(deps, memory, launchedAt, context, session)
        : readSession(deps, memory, context, session))
      // An agent may get back what it has printed itself.
      return session.agent
        ? { ...receipt, data: { ...receipt.data, from: agentName(session.agent) } }
        : receipt
    },
  }
}
