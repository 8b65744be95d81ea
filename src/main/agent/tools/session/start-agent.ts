/*
 * Turns a request for a coding agent into a running one and a receipt that says where it runs. The
 * folder, the place, the brief and the agent's program are settled first, and each of them can end
 * the start with its own receipt. Only then does the hand-off touch a terminal; afterwards the
 * first screen is read to learn whether the agent waits for the user. Session ids come from the
 * shared handles, so later steps can refer to the tab.
 */
import { agentName, type StartableAgent } from '../../../coding/agent-programs.ts'
import { isAsking, trustPromptCursor } from '../../../coding/session-work/agent-screen.ts'
import type { ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'
import type { Handles } from '../../names/handles.ts'
import { lastSegment } from '../../names/path-key.ts'
import type { SessionToolDeps } from './deps.ts'
import { folderForNewWork, NEW_FOLDER, startFolder } from './folder.ts'
import { briefGate } from './gates/brief-gate.ts'
import { ensureAgent } from './gates/ensure-agent.ts'
import { placeGate } from './gates/place-gate.ts'
import { refusal } from './gates/refusal.ts'
import type { SessionMemory } from './memory.ts'
import { printed } from './screen-text.ts'

/** An agent draws its first screen within this time. */
const FIRST_SCREEN_MS = 2500

/** Starts a coding agent with its job, in the idle tab of the folder or in a new window. */
export async function startAgent(
  deps: SessionToolDeps,
  memory: SessionMemory,
  handles: Handles,
  context: ToolRunContext,
  agent: StartableAgent,
): Promise<ToolReceipt> {
  const { ask_id: askId, step, signal } = context
  const who = agentName(agent)
  const { text: work = '' } = step
  const folder = await startFolder(deps, context, true)
  // Anything but a string is a finished receipt, which goes to the caller as it is.
  if (typeof folder !== 'string') return folder
  // This gate and the two below run before the hand-off, so a refusal from one of them means that
  // no agent was started.
  const misplaced = await placeGate(deps, memory, context, { folder, does: `Start ${who}` })
  if (misplaced) return misplaced
  const brief = await briefGate(deps, memory, context, { agent, text: work, folder })
  if ('refused' in brief) return brief.refused
  const missing = await ensureAgent(deps, memory, context, agent, folder || deps.home)
  if (missing) return missing
  if (signal.aborted) return { ok: false, error: 'cancelled' }
  // A folder for new work is asked for only after the gates have passed and the ask is still live.
  // This can fail as well, and then returns a receipt.
  const dir = folder === NEW_FOLDER ? await folderForNewWork(memory, askId, work, deps.home) : folder
  if (typeof dir !== 'string') return dir

  const named = handles.get(step.target ?? '')
  // Only a session handle with a tty can ask for a certain tab; otherwise the key is left out of
  // the hand-off.
  const wantTty = named?.kind === 'session' ? named.tty : undefined
  const started = await deps
    .work(askId)
    .handOff(
      { agent, dir, brief: brief.text, newWindow: step.input.new === true, ...(wantTty && { wantTty }) },
      signal,
    )
  const sessionId = (tab: { tty: string; app: string }) =>
    handles.idFor('s', { kind: 'session', ...tab, cwd: dir, agent })
  const project = lastSegment(dir)

  if (!started.ok) {
    // The refusal carries the id of the running session, so that the planner can send to it
    // instead of starting a second agent in the same folder.
    if (started.error === 'session-running') {
      const id = sessionId(started.session)
      return refusal(
        'session_running',
        `${who} already runs in ${project} as ${id}${started.raised ? ', which is in front now' : ''}. Nothing new was started and nothing was sent. If it works on this already, tell the user so; if this is new work, send it to ${id}`,
        { reused: true, data: { id, path: dir } },
      )
    }
    if (started.error === 'several-sessions') {
      const ids = started.sessions.map(sessionId)
      return refusal(
        'several_sessions',
        `${who} runs in ${project} in several tabs: ${ids.join(', ')}. Nothing was started; send to the one that the user means, or ask which`,
        { reused: true },
      )
    }
    return refusal('start_failed', `${who} could not be started in a terminal; nothing runs`)
  }

  const { tty, app, inOpenTab, isRunning } = started
  const id = sessionId({ tty, app })
  const where = `${inOpenTab ? 'the open' : "Jarn's own new"} Terminal tab ${id} in ${dir}`
  // The result is not checked, since the hand-off is done by now and the user needs a receipt even
  // after a cancel.
  await deps.sleep(FIRST_SCREEN_MS, signal)
  // A failed read counts as an empty screen, so it does not turn a started agent into an error.
  const screen = (await deps.readTty(tty, app).catch(() => null)) ?? ''
  // A hand-off can succeed in getting a tab while the agent in it does not run, so the screen is
  // quoted to show why.
  if (!isRunning)
    return refusal(
      'start_failed',
      `${who} did not start in ${where}. The tab shows:\n${printed(id, screen, 1500)}`,
      {
        reused: inOpenTab,
        data: { id, path: dir },
      },
    )
  // The trust question is tested first, so it wins when a screen fits both tests, and its note
  // does not quote the screen.
  const waits = trustPromptCursor(screen)
    ? `. It first asks whether it may trust this folder, which only the user can answer there: tell them. It begins after that`
    : isAsking(screen)
      ? `. It waits for the user's answer to the question below: tell them.\n${printed(id, screen, 1500)}`
      : ''
  // A blank brief starts the agent without a job, so the receipt must not promise that it works on
  // one.
  const job = brief.text.trim()
    ? ' with this job; it works on its own, and Jarn tells the user when it ends or needs them'
    : ''
  const note = brief.note ? `; ${brief.note}` : ''
  return {
    ok: true,
    reused: inOpenTab,
    out: `${who} runs in ${where}${job}${note}${waits}`,
    data: { id, path: dir, handoff_verified: true },
  }
}
