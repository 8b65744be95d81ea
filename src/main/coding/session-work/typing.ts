import { oneLine } from '../../../shared/util/one-line.ts'
import { pause } from '../../../shared/util/pause.ts'
import type { Terminals } from '../../desktop/terminals/install.ts'
import type { ProcessReaders } from '../../desktop/terminals/processes.ts'
import { agentInForeground } from '../../desktop/terminals/tabs/foreground.ts'
import type { StartableAgent } from '../agent-programs.ts'
import {
  isAddedTo,
  isAsking,
  isWritingInCodex,
  keepsOwnText,
  shownInInput,
  textStillInInput,
} from './agent-screen.ts'

/** Codex takes a Return that follows a long text within a second as a part of it. */
export const RETURN_PAUSE_MS = 1200
const RETURNS_MAX = 3
/** Control+S puts aside what the user has begun to write in Claude Code. It comes back after the next message. */
const PUT_ASIDE = '\x13'
/** The marks of a paste. Without them, a longer text would swallow the key before it. */
const [PASTE_BEGIN, PASTE_END] = ['\x1b[200~', '\x1b[201~']
const READS_MAX = 3

export interface AgentTab {
  tty: string
  app: string
}

export type TypingDeps = Pick<Terminals, 'processes' | 'ttyIo'> & { sleep?(ms: number): Promise<unknown> }

/**
 * "asking": the agent shows a menu, in which a text with a Return would take the option under the cursor. "writing": the
 * user has begun to write there, and their text would be sent too.
 */
export type TypedResult = 'sent' | 'suspended' | 'asking' | 'writing' | 'missing' | 'unsent'

/** Whether an agent is in the foreground of a terminal, and so gets what is typed there. */
export async function hasKeyboard(
  processes: Pick<ProcessReaders, 'onTty'>,
  tty: string,
  agent: StartableAgent,
): Promise<boolean> {
  for (let read = 1; read <= READS_MAX; read++) {
    const rows = await processes.onTty(tty.replace(/^\/dev\//, ''))
    // A terminal always has its shell, so an empty list is a failed read.
    if (rows.length > 0) return agentInForeground(rows) === agent
  }
  return false
}

/**
 * Types one line into a coding agent's tab and sends it. While the agent is suspended its shell has the keyboard and would
 * run the text, so the tab's foreground is read right before each input.
 */
export function createAgentTyping({ processes, ttyIo, sleep = pause }: TypingDeps) {
  return async function typeIntoAgent(
    tab: AgentTab,
    agent: StartableAgent,
    text: string,
  ): Promise<TypedResult> {
    // A line feed would send the text too early, and an escape would be taken as a key.
    const line = oneLine(text)
    if (!line) return 'unsent'
    if (!(await hasKeyboard(processes, tab.tty, agent))) return 'suspended'
    const before = /^\d$/.test(line) ? null : await ttyIo.text(tab.tty, tab.app)
    if (before !== null && isAsking(before)) return 'asking'
    if (before !== null && agent === 'codex' && isWritingInCodex(before)) return 'writing'
    if (before !== null && agent === 'claude-code' && keepsOwnText(before)) return 'writing'
    const begun = before !== null && agent === 'claude-code' ? shownInInput(before) : ''
    // With an empty line, the key would bring back an older text.
    const typed = begun ? PUT_ASIDE + PASTE_BEGIN + line + PASTE_END : line
    if (!(await ttyIo.type(tab.tty, typed, tab.app))) return 'missing'
    for (let returns = 0; returns <= RETURNS_MAX; returns++) {
      await sleep(RETURN_PAUSE_MS)
      const screen = await ttyIo.text(tab.tty, tab.app)
      // The key was not taken, and a further Return would send both texts.
      if (begun && screen !== null && isAddedTo(begun, screen, line)) break
      if (screen === null || isAsking(screen, line) || !textStillInInput(screen, line)) return 'sent'
      // What the user has begun is back, and can look like the text that was sent.
      if (begun && shownInInput(screen) === begun) return 'sent'
      // The Return came with the text and was taken as a line break.
      if (!(await hasKeyboard(processes, tab.tty, agent)) || !(await ttyIo.type(tab.tty, '', tab.app))) break
    }
    console.warn(`[jarn-session] the text stayed in the input line of ${agent}`)
    return 'unsent'
  }
}
