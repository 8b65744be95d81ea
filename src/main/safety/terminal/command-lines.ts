import { chordOf } from '../../../shared/desktop/keys.ts'
import { typedLine } from '../commands/typed-line.ts'
import { isSubmitKey, terminalTyping, withoutSubmitTail } from './input-kinds.ts'
import type { TerminalBlock } from './refusals.ts'
import type { TerminalInputGate } from './terminal-input-gate.ts'

export type CommandDecision =
  | { kind: 'run'; effect?: string }
  | { kind: 'confirm'; reason: string; hash: string }
  | { kind: 'refuse'; reason: string }

/** `explicit`: the user has asked for terminal work. `folder`: where the shell stands; undefined when unknown. */
export type JudgeCommand = (
  command: string,
  ask: string,
  explicit: boolean,
  folder?: string,
) => Promise<CommandDecision>

/** One input on its way to a terminal. */
export interface HeldInput {
  app: string
  action: string
  text: string
  peek: boolean
}

/** Why the input is held; null lets it pass. */
export type Hold = Omit<TerminalBlock, 'danger' | 'label'> | null

interface CommandLineDeps {
  gate: TerminalInputGate
  judge: JudgeCommand
  shellFolder(app: string): Promise<string | undefined>
  log(line: string): void
}

const UNCHECKED: CommandDecision = { kind: 'refuse', reason: 'its safety could not be checked right now' }
const SHAPE: Hold = { commandShape: true }
const CONTROL_CHARACTER = /\p{Cc}/u
/** The control characters whose effect on the line is known. Tab, Escape and the others edit it unpredictably. */
const LINE_EDITS = ['\x7f', '\b', '\x15', '\x03']
/** A trailing backslash continues the command on the next line. */
const CONTINUATION = /\\\s*?[\r\n]+/g

/** Judges what is typed into a shell, for asks that call for a terminal and for those that don't. */
export function createCommandLines({ gate, judge, shellFolder, log }: CommandLineDeps) {
  async function decide(app: string, command: string, explicit: boolean): Promise<CommandDecision> {
    try {
      const folder = await shellFolder(app).catch(() => undefined)
      return await judge(command, gate.askText(), explicit, folder)
    } catch {
      return UNCHECKED
    }
  }

  function holdFor(
    decision: Exclude<CommandDecision, { kind: 'run' }>,
    command: string,
    subject: string,
  ): Hold {
    const { reason } = decision
    log(
      `[jarn-terminal-gate] ${subject} ${decision.kind === 'confirm' ? "held for the user's yes" : 'refused'} (${reason})`,
    )
    return decision.kind === 'confirm'
      ? { confirm: { hash: decision.hash, reason, command } }
      : { commandRefused: reason }
  }

  function shellKey({ app, text, peek }: HeldInput): Hold {
    const chord = chordOf(text)
    if (chord === 'ctrl+l' || chord === 'cmd+k') return null
    if (chord !== 'ctrl+c' && chord !== 'ctrl+u' && !isSubmitKey(chord)) return SHAPE
    // Return may pass because the pending line was judged when it was typed.
    if (!peek) gate.setPendingLine(app, '')
    return null
  }

  /** For an ask that calls for a terminal. A line may be typed in pieces; each piece is judged with those before it. */
  async function shellLine(input: HeldInput): Promise<Hold> {
    const { app, action, peek } = input
    if (action === 'key') return shellKey(input)
    if (action !== 'type') return SHAPE
    // The keys would join the lines, which makes "npm install npm start" of two commands.
    const body = withoutSubmitTail(input.text).trim()
    if (/[\r\n]/.test(body.replace(CONTINUATION, ''))) return SHAPE
    const { text, submit } = terminalTyping(input.text)
    if ([...text].some((char) => CONTROL_CHARACTER.test(char) && !LINE_EDITS.includes(char))) return SHAPE
    if (peek) return null
    const command = typedLine(gate.pendingLine(app), text).line
    const decision = command.trim() ? await decide(app, command, true) : undefined
    if (decision && decision.kind !== 'run')
      return holdFor(decision, command, `${app}: a shell ask's command`)
    gate.setPendingLine(app, submit ? '' : command)
    return null
  }

  /** For any other ask: one whole line, into a tab that is known to be idle. */
  async function commandRoute(input: HeldInput, tabIdle: () => Promise<boolean | null>): Promise<Hold> {
    const { app, action, text, peek } = input
    const body = withoutSubmitTail(text)
    const command = body.trim()
    if (action !== 'type' || body === text || !command) return SHAPE
    if (CONTROL_CHARACTER.test(body) || command.includes('\\n')) return SHAPE
    if (command.startsWith('!')) return { bangPrefix: true }
    const idle = gate.freshShell(app) || (await tabIdle())
    if (!idle) {
      const state = idle === false ? 'running a program' : 'not a known idle shell'
      log(`[jarn-terminal-gate] ${app}: command held, the front tab is ${state} (command route)`)
      return { busyTab: true }
    }
    if (peek) return null
    const decision = await decide(app, command, false)
    if (decision.kind !== 'run') return holdFor(decision, command, `${app}: command`)
    gate.spendFreshShell(app)
    log(
      `[jarn-terminal-gate] ${app}: command judged ${decision.effect ?? 'run'}, typed (${command.length} chars, command route)`,
    )
    return null
  }

  /** A coding agent runs a prompt that begins with "!" in a shell, without asking its user. */
  async function agentShellLine({ app, text, peek }: HeldInput): Promise<Hold> {
    const command = terminalTyping(text).text.trim().slice(1).trim()
    if (!command) return SHAPE
    const decision = peek ? undefined : await decide(app, command, true)
    return decision && decision.kind !== 'run'
      ? holdFor(decision, command, `${app}: an agent's command`)
      : null
  }

  return { shellLine, commandRoute, agentShellLine }
}
