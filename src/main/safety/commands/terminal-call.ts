import { typedLine } from './typed-line.ts'

export interface TerminalCall {
  action: string
  command?: string
  args?: readonly string[]
  sessionId?: string
  text?: string
}

export interface TerminalSessions {
  /** The ssh destination that a session is connected to. */
  remote(sessionId: string): string | undefined
  /** The one to which a typed line connected the session's shell. Nobody knows whether that connection is still open. */
  typedRemote?(sessionId: string): string | undefined
  /** What was typed since the last Return. */
  pending(sessionId: string): string
  /** The session's current folder. Without it the folder counts as unknown, since an earlier line may have left it. */
  folder?(sessionId: string): string | undefined
}

/** Arrows, Tab, Ctrl-W and history references make the shell run another line than the one typed. */
const EDITED_BY_SHELL = /[^\P{Cc}\n]|![^\s=("']|^\^/mu
/** The shell waits for more, and the rest would be judged without this part. */
const CONTINUES = /(?:\\|\||&&|<<-?\s*\S+)[ ]*\n$/

/** The whole line that typed input makes, and why the shell may run something else. Null for a blank line. */
export function typedInput({ sessionId = '', text = '' }: TerminalCall, sessions: TerminalSessions) {
  const line = typedLine(sessions.pending(sessionId), text).line.replaceAll('\r', '\n')
  if (/^[ \n]*$/.test(line)) return null
  if (EDITED_BY_SHELL.test(line))
    return { line, doubt: 'uses editing keys or history, so the line that runs cannot be checked' }
  return { line, doubt: CONTINUES.test(line) ? 'continues on a line that has not been typed yet' : '' }
}
