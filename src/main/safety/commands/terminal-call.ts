import { parse } from './shell/parse.ts'
import { isOption, names, programName } from './shell/word.ts'
import { isInterpreter } from './tools/interpreters.ts'
import { codeLanguageOf } from './tools/written-script.ts'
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
  /** The command line with which a session was started. Without it, a shell counts as reading what is typed. */
  started?(sessionId: string): string | undefined
  /** The lines that were typed into the session. Code that is typed later uses the names that they set. */
  code?(sessionId: string): string
  /** The session's current folder. Without it the folder counts as unknown, since an earlier line may have left it. */
  folder?(sessionId: string): string | undefined
}

/** Arrows, Tab, Ctrl-W and history references make the shell run another line than the one typed. */
const EDITED_BY_SHELL = /[^\P{Cc}\n]|![^\s=("']|^\^/mu
/** The shell waits for more, and the rest would be judged without this part. */
const CONTINUES = /(?:\\|\||&&|<<-?\s*\S+)[ ]*\n$/

/** Programs that run what is typed into them, themselves or in a program that they start. */
const RUNS_LINES =
  names(`fish tcsh csh nu pwsh powershell cmd ssh mosh telnet sudo su doas docker podman kubectl oc nix-shell tmux screen
  script expect vim vi nvim emacs less more man gdb lldb psql mysql mariadb sqlite3 redis-cli mongosh irb pry`)
/** No shell has a program of such a name that does anything. */
const PROMPT_ANSWER = /^\s*(?:y|n|yes|no|\d{1,3})\s*$/i

/** Whether a shell or a database's console reads the line, and not a program that asks, or that runs other code. */
export function isReadByShell(
  { sessionId = '' }: TerminalCall,
  line: string,
  sessions: TerminalSessions,
): boolean {
  if (PROMPT_ANSWER.test(line)) return false
  const started = sessions.started?.(sessionId)
  const words = started ? parse(started).flatMap((simple) => simple.words.map(({ value }) => value)) : []
  if (words.length === 0) return true
  return words.some(
    (word, at) =>
      RUNS_LINES.has(programName(word)) ||
      (isInterpreter(programName(word)) &&
        !codeLanguageOf(programName(word)) &&
        words.slice(at + 1).every((each) => isOption(each))),
  )
}

/** The whole line that typed input makes, and why the shell may run something else. Null for a blank line. */
export function typedInput({ sessionId = '', text = '' }: TerminalCall, sessions: TerminalSessions) {
  const line = typedLine(sessions.pending(sessionId), text).line.replaceAll('\r', '\n')
  if (/^[ \n]*$/.test(line)) return null
  if (EDITED_BY_SHELL.test(line))
    return { line, doubt: 'uses editing keys or history, so the line that runs cannot be checked' }
  return { line, doubt: CONTINUES.test(line) ? 'continues on a line that has not been typed yet' : '' }
}
