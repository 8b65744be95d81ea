/*
 * Turns a decision about a command into what the model and the user get to read. An error tells
 * the model why the command did not run, a key identifies the exact request that a yes applies to,
 * and a question puts the matter to the user. A hold carries both its decision and its key, while
 * the error for a blocked folder is a plain one that offers no way to approval.
 */
import { createHash } from 'node:crypto'
import type { TerminalCall } from './terminal-call.ts'
import { type CommandDecision, grantHost } from './verdict.ts'

const HOW_TO_GO_ON = 'with ask_user quoting this exact command, or reach the goal another way.'

/** Holds a command until the user agrees. The model reads the message as the tool's output. */
class CommandPolicyError extends Error {
  override readonly name = 'CommandPolicyError'
  readonly decision: CommandDecision

  constructor(decision: CommandDecision) {
    const lead = `Not run: \`${decision.command}\` ${decision.reason}`
    super(
      decision.verdict === 'refuse'
        ? `${lead}. It needs the user's go-ahead: ask ${HOW_TO_GO_ON}`
        : `${lead}, so it needs the user's go-ahead. Ask ${HOW_TO_GO_ON}`,
    )
    this.decision = decision
  }
}

export class CommandPolicyHold extends CommandPolicyError {
  /** The key under which the user's yes is recorded. */
  readonly key: string

  constructor(decision: CommandDecision, key: string) {
    super(decision)
    this.key = key
  }
}

export const isCommandPolicyError = (error: unknown) => error instanceof CommandPolicyError

/** Not a CommandPolicyError, so that no question follows. */
export const blockedCommandError = ({ command, reason }: CommandDecision) =>
  new Error(`Not run: \`${command}\` ${reason}. Do not try to reach that folder another way.`)

/**
 * JSON keeps the borders between the parts: the arguments ["a b"] and ["a", "b"] give different
 * keys. The leading word keeps commands and terminal input apart.
 */
const onceKey = (parts: unknown[]) =>
  `once:${createHash('sha256').update(JSON.stringify(parts)).digest('hex')}`

export const commandKey = (command: string, args: readonly string[]) => onceKey(['command', command, args])

/**
 * Starting a program gets the same key as running that command with those arguments. Input is
 * bound to its session, so the same text in another session has another key.
 */
export const terminalCallKey = ({ action, command = '', args = [], sessionId, text }: TerminalCall) =>
  action === 'start' ? commandKey(command, args) : onceKey(['input', sessionId, text])

export function commandApprovalQuestion(decision: CommandDecision): string {
  const { verdict, reason, command, isAct, grant = '', stops } = decision
  // Several names arrive joined by ", ", which selects "them".
  if (stops) return `Stop ${stops}? Jarn didn't start ${stops.includes(', ') ? 'them' : 'it'}.`
  const host = grantHost(grant)
  // A grant that names a host asks for lasting permission, unlike the question at the end, whose
  // yes counts once.
  if (host)
    return `Okay to look around on ${host} over ssh? I will only read files, logs and process lists there, starting with \`${command}\`, and I will ask before changing anything. Reply yes to allow it, also for later tasks, until you ask me to forget ${host}.`
  const lead = verdict === 'refuse' ? 'It cannot be undone from here.' : 'It reaches beyond this task.'
  // An act's text already reads as a phrase after "wants to", so it gets neither "run" nor
  // backticks.
  const act = isAct ? command : `run \`${command}\``
  return `This task wants to ${act}, which ${reason}. ${lead} Reply yes to allow it once, or tell me what to do instead.`
}
