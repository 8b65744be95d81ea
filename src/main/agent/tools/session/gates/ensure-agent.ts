/*
 * Makes sure that an agent's program is there before a session starts, and returns a receipt when
 * it isn't. If no install line exists, it only checks for presence. Otherwise it probes, gets the
 * install line through the same shell gate as other commands, and then starts or joins the
 * installation. The session memory keeps a no for the rest of the ask.
 */
import { messageOf } from '../../../../../shared/util/message-of.ts'
import { agentName, type StartableAgent } from '../../../../coding/agent-programs.ts'
import type { ToolReceipt, ToolRunContext } from '../../../loop/tool-contract.ts'
import type { SessionToolDeps } from '../deps.ts'
import type { SessionMemory } from '../memory.ts'
import { refusal } from './refusal.ts'
import { shellGate } from './shell-gate.ts'

const otherWay = (folder: string) =>
  `do the work another way (edit the files with files, run commands in a shell session in ${folder}, or a coding app that is installed), or tell the user it is missing`

/** Installs a missing agent, where Jarn can, after the user's yes. Returns nothing when the agent may start. */
export async function ensureAgent(
  deps: SessionToolDeps,
  memory: SessionMemory,
  context: ToolRunContext,
  agent: StartableAgent,
  folder: string,
): Promise<ToolReceipt | undefined> {
  const { agentSetup: setup } = deps
  const { ask_id: askId, signal } = context
  const who = agentName(agent)
  const line = setup?.installLine(agent)
  if (!setup || !line) {
    // A failed check counts as present, so it doesn't block the start. The probe below does the
    // reverse: its failure counts as missing and leads to the installation.
    if (await deps.agentPresent(agent).catch(() => true)) return undefined
    return refusal(
      'not_installed',
      `the ${who} CLI is not installed on this computer, so no ${who} session can start: ${otherWay(folder)}`,
    )
  }
  if (await setup.probe(agent).catch(() => false)) return undefined
  // An installation that already runs is joined without a further question, even after an earlier
  // no.
  if (!setup.running(agent)) {
    if (memory.hasDeclinedInstall(askId, agent))
      return refusal(
        'not_installed',
        `${who} is not installed on this computer and the user did not approve installing it in this ask, so no ${who} session can start: ${otherWay(folder)}`,
      )
    const refused = await shellGate(deps, memory, context, line, { folder })
    if (refused) {
      // Only a real no is remembered. An open question or a missing way to ask leaves a later try
      // free to ask again.
      if (refused.error === 'declined') memory.noteDeclinedInstall(askId, agent)
      const out = `${who} is not installed on this computer; installing it runs "${line}". ${refused.out?.trim() ?? ''}`
      return { ...refused, out }
    }
  }
  // Waiting for the user's answer can take long, so an abort is checked once more before the
  // installation starts.
  if (signal.aborted) return { ok: false, reused: false, error: 'cancelled' }
  // A rejection is turned into the `failed` state, so its message reaches the planner as installer
  // output.
  const { state, out } = await setup
    .install(agent, signal)
    .catch((error) => ({ state: 'failed' as const, out: messageOf(error) }))
  if (state === 'installed') return undefined
  return state === 'running'
    ? refusal(
        'installing',
        `${who} is still installing ("${line}"; one install at a time, it is never started twice). Installer output so far:\n${out}\nTell the user it is installing; start the session again in a moment and it waits for this same install.`,
      )
    : refusal('install_failed', `installing ${who} with "${line}" failed. Installer output:\n${out}`)
}
