import type { StartableAgent } from '../../../coding/agent-programs.ts'
import { isAsking } from '../../../coding/session-work/agent-screen.ts'
import { codingAgentBusyInText } from '../../../desktop/terminals/coding-agent-text.ts'
import type { ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'
import type { SessionHandle } from '../../names/handles.ts'
import type { SessionToolDeps } from './deps.ts'
import { refusal } from './gates/refusal.ts'
import type { SessionMemory } from './memory.ts'
import { newSince, printed, screenOf } from './screen-text.ts'

const REPLY_WAIT_MS = 20_000
const REPLY_POLL_MS = 1000
const REPLY_QUIET_READS = 2
const IDLE_BACKOFF_MS = [1000, 2000, 4000]
const WORKING_SHOWN = 1500

const NO_REPLY_YET =
  "nothing new in this session since Jarn's send: the agent has not taken the task yet (it is queued behind its current work) or has not answered. What it showed before the send (an earlier Done, passing tests) is not this task's result. The queued send still runs when the agent finishes its current work. Read the session again (a read waits for its new output), or tell the user the task is queued there; never start a second agent on the same task while this one may still run it, and never report it done"

export const agentWorking = (screen: string): boolean => codingAgentBusyInText([screen])

interface Session {
  id: string
  handle: SessionHandle
  agent?: StartableAgent
}

type ReadDeps = Pick<SessionToolDeps, 'readTty' | 'readText' | 'sleep'>

/** What the planner is told of a command that goes on. */
export const runningNote = (id: string, isFollowed: boolean): string =>
  isFollowed
    ? `Jarn tells the user by itself how it ends, so read session ${id} again only when a later step needs that.`
    : `Read session ${id} again to see more.`

const withoutSpaces = (text: string) => text.replace(/\s+/g, '')

/**
 * Waits for what a session answers to a send, until it stops writing. `line` is what a shell was given: while nothing follows
 * it there, not even a prompt, the command still works.
 */
export async function readReply(
  deps: ReadDeps,
  { signal }: Pick<ToolRunContext, 'signal'>,
  { id, handle, agent }: Session,
  before: string,
  line = '',
): Promise<ToolReceipt> {
  // The terminal breaks a long line.
  const echo = withoutSpaces(line)
  let [shown, reply] = ['', '']
  let quietReads = 0
  let settled = false
  for (let waited = 0; waited < REPLY_WAIT_MS && !settled; waited += REPLY_POLL_MS) {
    if (!(await deps.sleep(REPLY_POLL_MS, signal))) break
    const screen = await screenOf(deps, handle)
    // A busy computer can fail to answer once.
    if (screen === null) continue
    quietReads = screen === shown ? quietReads + 1 : 0
    shown = screen
    reply = newSince(before, screen)
    const isWorking = agent ? agentWorking(screen) : echo !== '' && withoutSpaces(reply).endsWith(echo)
    const isQuiet = quietReads >= REPLY_QUIET_READS && !isWorking
    settled = reply !== '' && (isQuiet || (agent !== undefined && isAsking(screen)))
  }
  if (!reply) return refusal('no_reply_yet', NO_REPLY_YET, { reused: true, data: { id } })
  const lead = !agent
    ? "New since Jarn's send:"
    : settled
      ? "New since Jarn's send (the agent stopped writing):"
      : "New since Jarn's send so far (the agent is still writing: tell the user it is still working and what it shows so far; read it again at most once in this ask, never report it done):"
  return {
    ok: true,
    reused: true,
    out: `${lead}\n${printed(id, reply)}`,
    // A shell takes a line only while it waits for one, so new output shows that it got the line.
    data: { id, settled, ...(!agent && { task_state: 'read' }) },
  }
}

/** Waits for a working agent to end its turn. Only the first such wait of an ask takes time. */
export async function waitIdle(
  deps: ReadDeps,
  memory: SessionMemory,
  { ask_id: askId, signal }: Pick<ToolRunContext, 'ask_id' | 'signal'>,
  { id, handle }: Session,
  first: string,
): Promise<ToolReceipt> {
  const budget = memory.hasWaited(askId, id) ? 0 : REPLY_WAIT_MS
  let [screen, waited] = [first, 0]
  for (let step = 0; waited < budget; step++) {
    const ms = IDLE_BACKOFF_MS[Math.min(step, IDLE_BACKOFF_MS.length - 1)]!
    if (!(await deps.sleep(ms, signal))) break
    waited += ms
    const now = await screenOf(deps, handle)
    if (now === null) continue
    screen = now
    if (!agentWorking(screen))
      return {
        ok: true,
        reused: true,
        out: `The agent finished its turn while Jarn waited:\n${printed(id, screen)}`,
        data: { id, settled: true },
      }
  }
  memory.noteWaited(askId, id)
  const spent = waited > 0 ? ` after Jarn waited ${Math.round(waited / 1000)}s` : ''
  return refusal(
    'still_working',
    `the agent is still working (its working line shows${spent}). Tell the user the agent is still on it and what it is doing now; do not read it again in this ask, and do not answer its question yourself by another route. What it shows so far:\n${printed(id, screen, WORKING_SHOWN)}`,
    { reused: true, data: { id } },
  )
}
