import type { CodingAgent } from '../../../shared/coding/live-work.ts'
import type { WorkTerminal } from '../../../shared/coding/work-context.ts'
import { pause } from '../../../shared/util/pause.ts'
import { codingAgentBusyInText, codingAgentInText } from '../../desktop/terminals/coding-agent-text.ts'
import { codingAgentInTerminals } from '../../desktop/terminals/host-terminal.ts'

const BUSY_WAIT_MS = 12_000
const BUSY_POLL_MS = 400

export interface HostedAgent {
  agent: CodingAgent
  /** "ax" is the terminal's text; "process" is the process list of any of its tabs. */
  source: 'both' | 'ax' | 'process'
}

export function resolveHostedAgent(
  frontApp: string,
  texts: readonly string[],
  terminals: readonly WorkTerminal[],
): HostedAgent | null {
  const shown = codingAgentInText(texts)
  const running = codingAgentInTerminals(frontApp, terminals)
  if (shown) return { agent: shown, source: running ? 'both' : 'ax' }
  return running && { agent: running, source: 'process' }
}

export interface AgentWaitDeps {
  /** The labels and values of the last observation's rows. */
  axTexts(): readonly string[]
  freshTexts?(app: string): Promise<readonly string[]>
  log(line: string): void
  busyWaitMs?: number
  busyPollMs?: number
  sleep?(ms: number): Promise<unknown>
}

/** Resolves when the agent's turn has ended, or when the wait is used up. */
export async function waitForAgentIdle(app: string, deps: AgentWaitDeps): Promise<void> {
  const { axTexts, log, busyWaitMs = BUSY_WAIT_MS, busyPollMs = BUSY_POLL_MS, sleep = pause } = deps
  const read = () => deps.freshTexts?.(app).catch(() => axTexts()) ?? axTexts()
  const pollMs = Math.max(1, busyPollMs)
  let waited = 0
  while (codingAgentBusyInText(await read())) {
    if (waited >= busyWaitMs) {
      log(
        `[jarn-terminal-gate] ${app}: agent turn still running after ${waited}ms; Return sent to queue the prompt`,
      )
      return
    }
    await sleep(pollMs)
    waited += pollMs
  }
  if (waited > 0)
    log(`[jarn-terminal-gate] ${app}: waited ${waited}ms for the agent turn to end before Return`)
}
