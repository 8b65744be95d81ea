import type { SystemName } from '../../../platform/operating-system.ts'
import type { CodingAgent } from '../../../shared/coding/live-work.ts'
import type { WorkTerminal } from '../../../shared/coding/work-context.ts'
import { isTerminalTarget } from '../../desktop/focus/app-keys.ts'
import { codingAgentMenuInText } from '../../desktop/terminals/coding-agent-text.ts'
import { menuChoice } from '../../desktop/terminals/menu-answer.ts'
import { clipboardPipeText } from './clipboard-pipe.ts'
import { createCommandLines, type HeldInput, type Hold, type JudgeCommand } from './command-lines.ts'
import { type AgentWaitDeps, resolveHostedAgent, waitForAgentIdle } from './hosted-agent.ts'
import {
  agentPromptInputAllowed,
  isNewShellChord,
  isSubmitKey,
  terminalInputWrites,
  terminalTyping,
} from './input-kinds.ts'
import type { TerminalBlock } from './refusals.ts'
import { askSendsPrompt } from './terminal-asks.ts'
import type { TerminalInputGate } from './terminal-input-gate.ts'

export interface FrontApp {
  name: string
  bundle?: string
}

export interface TerminalCheckDeps extends AgentWaitDeps {
  system: SystemName
  gate: TerminalInputGate
  armed(): boolean
  front(): Promise<FrontApp | null | undefined>
  terminals(): Promise<readonly WorkTerminal[]>
  frontTitles(app: string): readonly string[]
  /** Null when it is unknown. */
  frontTabIdle(app: string): Promise<boolean | null>
  /** The folder of the front tab's idle shell. Undefined when it is unknown. */
  shellFolder(app: string): Promise<string | undefined>
  copyToClipboard(text: string): Promise<boolean>
  /** The script judge, on macOS only. Without it there is no command route. */
  judgeCommand?: JudgeCommand
  /** The command policy, which judges a shell ask's lines where there is no script judge. */
  classifyLine(line: string, folder?: string): { verdict: string; reason?: string }
}

/** Read-only lines that an ask about debugging may type where there is no command route. */
const DEBUG_COMMANDS = new Set(['pwd', 'ls', 'dir', 'git branch', 'node --version', 'npm --version'])
const DEBUG_ASK = /\bdebug(?:ging)?\b/i
const COPY_ASK = /\b(?:copy|clipboard)\b/i

/** Returns the check that every writing input of a run passes before it is sent. Null lets the input go. */
export function createTerminalInputCheck(deps: TerminalCheckDeps) {
  const { system, gate, judgeCommand, shellFolder, log } = deps

  const byPolicy: JudgeCommand = async (line, _ask, _explicit, folder) => {
    const { verdict, reason = 'needs your go-ahead' } = deps.classifyLine(line, folder)
    return verdict === 'allow' ? { kind: 'run' } : { kind: 'refuse', reason: `it ${reason}` }
  }
  const { shellLine, commandRoute, agentShellLine } = createCommandLines({
    gate,
    log,
    shellFolder,
    judge: judgeCommand ?? byPolicy,
  })
  const tabIdle = (app: string) => deps.frontTabIdle(app).catch(() => null)

  const freshTexts = async (app: string) =>
    (await deps.freshTexts?.(app).catch(() => undefined)) ?? deps.axTexts()

  async function hostedAgent(app: string) {
    const terminals = await deps.terminals().catch(() => [])
    return resolveHostedAgent(app, [...deps.axTexts(), ...deps.frontTitles(app)], terminals)
  }

  /** Whether the input would answer an agent's menu, and the user has not given that answer. */
  async function answersForUser({ app, action, text }: HeldInput): Promise<boolean> {
    const screen = (await freshTexts(app)).join('\n')
    if (!codingAgentMenuInText(screen)) return false
    // A Return takes the option under the cursor, whichever that is.
    if (action !== 'type') return true
    const own = menuChoice(screen, gate.askText(), `in ${app} terminal`)
    return !own || menuChoice(screen, terminalTyping(text).text)?.digit !== own.digit
  }

  /** An idle tab is a shell, whatever an agent left on its screen and whatever runs in other tabs. */
  async function agentInFrontTab(app: string): Promise<CodingAgent | null> {
    if ((await tabIdle(app)) === true) return null
    // A run that only presses keys has observed nothing yet.
    const hosted = (await hostedAgent(app)) ?? resolveHostedAgent(app, await freshTexts(app), [])
    return hosted?.agent ?? null
  }

  async function agentPrompt(input: HeldInput, agent: CodingAgent): Promise<Hold> {
    const { app, action, text, peek } = input
    if (!agentPromptInputAllowed(action, text, askSendsPrompt(gate.askText()))) return { agent }
    if (await answersForUser(input)) return { agent, agentMenu: true }
    const held = action === 'type' && text.trim().startsWith('!') ? await agentShellLine(input) : null
    if (held) return held
    const submits = action === 'type' ? terminalTyping(text).submit : isSubmitKey(text)
    if (submits && !peek) await waitForAgentIdle(app, deps)
    return null
  }

  async function hold(input: HeldInput): Promise<Hold> {
    const { app, action, text, peek } = input
    const gated = gate.gates()
    if (action === 'key' && isNewShellChord(text, system) && (!gated || judgeCommand)) {
      if (peek) return null
      gate.noteFreshShell(app)
      if (gated) log(`[jarn-terminal-gate] ${app}: a new shell for a command (command route)`)
      return null
    }

    const mayHostAgent = gate.agentAsk() || (!gated && !gate.freshShell(app))
    const agent = mayHostAgent ? await agentInFrontTab(app) : null
    if (agent && gate.agentAsk()) return agentPrompt(input, agent)

    const copied = action === 'type' && !gate.pendingLine(app) ? clipboardPipeText(text) : null
    if (copied !== null) {
      if (peek) return null
      if (await deps.copyToClipboard(copied).catch(() => false)) return { copied }
      return { commandRefused: 'the clipboard could not be written' }
    }

    if (!gated) return agent ? { agent, newTab: true } : shellLine(input)
    if (judgeCommand)
      return commandRoute(input, async () => {
        const source = (await hostedAgent(app))?.source
        return source === 'ax' || source === 'both' ? false : tabIdle(app)
      })
    const { text: line, submit } = terminalTyping(text)
    if (action === 'type' && submit && DEBUG_COMMANDS.has(line.trim()) && DEBUG_ASK.test(gate.askText()))
      return null
    return COPY_ASK.test(gate.askText()) ? { copyHint: true } : {}
  }

  /** `peek` changes nothing and judges no command: a line that needs judging passes, and is judged when it is sent. */
  return async function check(
    action: string,
    text: string,
    label?: string | null,
    seen?: FrontApp | null,
    { peek = false } = {},
  ): Promise<TerminalBlock | null> {
    if (!deps.armed() || !terminalInputWrites(action, text, label ?? '', system)) return null
    const front = seen?.name || seen?.bundle ? seen : await deps.front()
    if (!front || !isTerminalTarget(front.name, front.bundle ?? '')) return null
    const app = front.name || front.bundle || 'Terminal'
    const held = await hold({ app, action, text, peek })
    return held && { danger: 'terminal', label: app, ...held }
  }
}
