/*
 * Turns a held terminal input into the result the model reads, and decides whether a run may bring
 * a terminal application forward. The input check builds a TerminalBlock, and terminalInputRefusal
 * maps it either to a success, when text was copied instead, or to an error whose wording depends
 * on which fields are set. terminalRaiseRefusal works apart from that, on facts about the front
 * tab that its caller has already read. Both only build values and keep no state between calls.
 */
import type { CodingAgent } from '../../../shared/coding/live-work.ts'
import { isTerminalTarget } from '../../desktop/focus/app-keys.ts'
import type { ShellTab } from '../../desktop/terminals/tabs/terminal-shells.ts'

/**
 * An input refusal carries this outer tag and then, except for the general message, a tag for its
 * reason, as in "terminal-input-refused: command-busy-tab: ...". The raise tag stands alone.
 */
const TERMINAL_INPUT_REFUSAL_PREFIX = 'terminal-input-refused:'
const TERMINAL_RAISE_REFUSAL_PREFIX = 'terminal-raise-refused:'
const COMMAND_CONFIRM = 'command-confirm:'
const COMMAND_REFUSED = 'command-refused:'
const COMMAND_BUSY_TAB = 'command-busy-tab:'
const COMMAND_SHAPE = 'command-shape:'
const SHELL_BANG_PREFIX_REFUSAL = 'shell-bang-prefix:'
const AGENT_BUSY_NEW_TAB = 'agent-in-front-tab:'
const AGENT_PROMPT_UNSENT = 'agent-prompt-unsent:'
const AGENT_MENU = 'agent-menu:'

/** Input that was not sent to a terminal. At most one reason is set; `newTab` goes with `agent`. */
export interface TerminalBlock {
  danger: 'terminal'
  label: string
  /** The input was a clipboard pipe, and this text was copied instead. */
  copied?: string
  /** The command waits for the user's yes to `hash`. */
  confirm?: { hash: string; reason: string; command: string }
  /**
   * Holds the reason, which is quoted in parentheses. The input check also sets it when the
   * clipboard could not be written.
   */
  commandRefused?: string
  busyTab?: true
  commandShape?: true
  bangPrefix?: true
  /**
   * Alone it means a prompt that was not sent; `newTab` or `agentMenu` beside it selects a
   * different message.
   */
  agent?: CodingAgent
  newTab?: true
  /** The agent asks something that the user has not answered. */
  agentMenu?: true
  /**
   * Set when the ask mentions copying or the clipboard. Only the general message reads it.
   */
  copyHint?: true
}

export type TerminalResult =
  | { ok: true; label: string; copied: true; note: string }
  | {
      ok: false
      label: string
      danger: 'terminal'
      error: string
      consentHash?: string
      command?: string
      reason?: string
    }

const OPEN_NEW_TAB = 'Press cmd+t to open a new tab (cmd+n for a new window), then type the command there.'
/**
 * Starts with a space because it is appended straight after a finished sentence.
 */
const END_PROGRAM =
  ' No key ends a program there: the tool `session` does, with the action send and the text "ctrl+c".'
/**
 * The doubled backslash leaves a backslash and an n in the message, so printf makes the line
 * break, not the typed input.
 */
const COPY_HINT =
  " To put text on the clipboard, type one line of the form printf '%s\\n' 'first' 'second' | pbcopy: Jarn copies it directly without running anything."

/**
 * The first matching field decides the text, so the two agent cases with a second flag must stay
 * above the plain `agent` case, which would otherwise catch them.
 */
function explanation(block: TerminalBlock): string {
  const { label } = block
  const who = block.agent === 'codex' ? 'Codex' : 'Claude Code'
  if (block.confirm) {
    // The judge's reasons begin with "it", which "this command" replaces.
    const reason = block.confirm.reason.replace(/^it /, '')
    return `${COMMAND_CONFIRM} this command ${reason}, so it waits for the user's yes before it runs. Nothing was typed into ${label} or executed.`
  }
  // Compared with undefined so that an empty reason still counts as a refused command and does not
  // fall through to the general message.
  if (block.commandRefused !== undefined)
    return `${COMMAND_REFUSED} Jarn's safety policy refuses this command (${block.commandRefused}). Nothing was typed into ${label} or executed.`
  if (block.busyTab)
    return `${COMMAND_BUSY_TAB} the front tab of ${label} is not an idle shell (a program the user is using may run there), so nothing was typed. ${OPEN_NEW_TAB}${END_PROGRAM}`
  if (block.commandShape)
    return `${COMMAND_SHAPE} nothing was typed into ${label}. Each command is checked before it runs, so send ONE whole command line as one type action that ends with a newline. A paste, a history key, a lone Return or a line without its newline is not sent.`
  if (block.bangPrefix)
    return `${SHELL_BANG_PREFIX_REFUSAL} ${label} is a plain shell, where a leading "!" is history expansion, not a command prefix. Type the command again without the "!". Nothing was typed or executed.`
  if (block.agent && block.newTab)
    return `${AGENT_BUSY_NEW_TAB} ${label} has a ${who} session running in the front tab, so this shell input was not typed into it. ${OPEN_NEW_TAB} Nothing was executed.`
  if (block.agent && block.agentMenu)
    return `${AGENT_MENU} ${who} in ${label} waits for the user to choose an option, and this input would choose for them. Nothing was typed. Tell the user what it asks; when they have chosen, type that option's number.`
  if (block.agent)
    return `${AGENT_PROMPT_UNSENT} ${label} is hosting a ${who} session. Typing the prompt into it is allowed, but this input was not sent: no Return, paste or shortcut goes there unless the user asked to send the prompt. Nothing was executed.`
  // Reached when the block has only a label, and perhaps `copyHint`: the check turns an empty hold
  // object into such a block.
  return `${label} is a terminal and this request is not about a terminal or the command line, so no typing, pasting, Return or tab shortcuts were sent there. Nothing was executed. A shell command is not a route for this request: do it in the app it is about, with app_script (an AppleScript the app runs) when the app is scriptable.${END_PROGRAM}${block.copyHint ? COPY_HINT : ''}`
}

/** Tells the model what happened to its input and what to do instead. */
export function terminalInputRefusal(block: TerminalBlock): TerminalResult {
  const { label, copied, confirm } = block
  // An empty copied text is still a success, hence the comparison with undefined. `ok: true`
  // matters because the text has reached the clipboard, and the note tells the model not to type
  // it again.
  if (copied !== undefined) {
    const note = `Copied ${copied.length} characters to the clipboard directly. Nothing was typed into ${label} and nothing ran there; do not type it again.`
    return { ok: true, label, copied: true, note }
  }
  // The consent fields exist only for a command that awaits a yes; spreading an undefined
  // `confirm` adds nothing.
  return {
    ok: false,
    danger: 'terminal',
    label,
    error: `${TERMINAL_INPUT_REFUSAL_PREFIX} ${explanation(block)}`,
    ...(confirm && { consentHash: confirm.hash, command: confirm.command, reason: confirm.reason }),
  }
}

interface RaiseFacts {
  gates: boolean
  agentAsk: boolean
  app: { name: string; bundle?: string }
  selectedTty: string | null
  tabs: readonly ShellTab[]
  commandRoute: boolean
}

/** Why the run may not bring this terminal forward; null when it may. */
export function terminalRaiseRefusal(facts: RaiseFacts): string | null {
  // An unknown front tab (`selectedTty` null) lets the raise through, as does a run that is not
  // gated or an ask about an agent.
  const { app, selectedTty } = facts
  if (!facts.gates || facts.agentAsk || !selectedTty || !isTerminalTarget(app.name, app.bundle ?? ''))
    return null
  // A tty missing from `tabs` is refused like a busy one, only with other wording; of the known
  // ttys, just an idle shell passes.
  const tab = facts.tabs.find(({ tty }) => tty === selectedTty)
  if (tab?.idle) return null
  const label = app.name || app.bundle || 'the terminal'
  const state = tab ? 'running a program the user is using' : 'not an idle shell'
  const opening = `${TERMINAL_RAISE_REFUSAL_PREFIX} ${label} was not brought forward: its front tab (${selectedTty}) is ${state},`
  // With a command route the model is pointed to a new window, which leaves the user's tab alone;
  // without one it is sent back to the application.
  return facts.commandRoute
    ? `${opening} so the run does not take it over. Nothing was raised, typed or run. If the task needs a command line, open a NEW ${label} window with app_script first (for Terminal: tell application "Terminal" to do script ""), then bring ${label} forward and type the command in that new window. Otherwise do the task in the app it is about.`
    : `${opening} and this request is not about a terminal or the command line. Nothing was raised, typed or run. Do the task in the app it is about; for files and folders that is Finder, and app_script (an AppleScript the app runs, such as a Finder move) does it without a terminal.`
}
