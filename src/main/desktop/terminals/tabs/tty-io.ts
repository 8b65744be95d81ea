import { isTtyPath } from './listings.ts'
import {
  ITERM_RUNNING_SCRIPT,
  type Script,
  SELECTED_TTY_SCRIPTS,
  TAB_SCRIPTS,
  type TtyHost,
} from './scripts.ts'
import type { ShellTab, TtyState } from './terminal-shells.ts'

const RUNNING_TIMEOUT_MS = 3000
const READ_TIMEOUT_MS = 4000
const TYPE_TIMEOUT_MS = 5000
const RUN_TIMEOUT_MS = 8000
const ANSWER_MAX_BYTES = 64_000
/** Control+E and Control+U, which take away what the user has begun to type. Control+Y brings it back. */
const EMPTY_LINE = '\x05\x15'
const TEXT_MAX_BYTES = 2_000_000

/** Runs a script with its arguments. Resolves with null when the run fails. */
export type Osa = (
  script: Script,
  args: readonly string[],
  timeoutMs: number,
  maxBytes: number,
) => Promise<string | null>

export function ttyHostOf(app: string): TtyHost | null {
  if (/iterm/i.test(app)) return 'iterm'
  return /^terminal$/i.test(app) ? 'terminal' : null
}

const answerOf = async (osa: Osa, script: Script, args: string[], timeoutMs: number) =>
  (await osa(script, args, timeoutMs, ANSWER_MAX_BYTES))?.trim() ?? ''

/** Reads, types into and raises the tabs of Terminal and iTerm2. */
export function createTtyIo(osa: Osa) {
  async function scriptsOf(app: string) {
    const host = ttyHostOf(app)
    if (host === 'iterm' && (await answerOf(osa, ITERM_RUNNING_SCRIPT, [], RUNNING_TIMEOUT_MS)) !== 'true')
      return null
    return host && TAB_SCRIPTS[host]
  }

  return {
    async text(tty: string, app: string): Promise<string | null> {
      const scripts = await scriptsOf(app)
      return scripts && osa(scripts.text, [tty], READ_TIMEOUT_MS, TEXT_MAX_BYTES)
    },

    /** The application sends Return after the text. */
    async type(tty: string, text: string, app: string): Promise<boolean> {
      const scripts = await scriptsOf(app)
      return scripts !== null && (await answerOf(osa, scripts.type, [tty, text], TYPE_TIMEOUT_MS)) === 'OK'
    },

    async raise(tty: string, app: string): Promise<{ ok: true } | { ok: false; error: 'focus_failed' }> {
      const scripts = await scriptsOf(app)
      const raised = scripts !== null && (await answerOf(osa, scripts.raise, [tty], READ_TIMEOUT_MS)) === 'OK'
      return raised ? { ok: true } : { ok: false, error: 'focus_failed' }
    },
  }
}

/** The tty of the selected tab of the application's front window. */
export async function selectedTerminalTty(osa: Osa, app: string): Promise<string | null> {
  const host = ttyHostOf(app)
  const tty = host ? await answerOf(osa, SELECTED_TTY_SCRIPTS[host], [], READ_TIMEOUT_MS) : ''
  return isTtyPath(tty) ? tty : null
}

interface ShellRunnerDeps {
  osa: Osa
  isRunning(host: TtyHost): Promise<boolean>
  ttyForegroundState(tty: string): Promise<TtyState>
}

export function createShellRunner({ osa, isRunning, ttyForegroundState }: ShellRunnerDeps) {
  /** Hands one line to a tab's shell if that is idle. The caller has judged the line. */
  return async function runInShellTab(
    { app, tty }: Pick<ShellTab, 'app' | 'tty'>,
    command: string,
    { background = false, foreground = ttyForegroundState } = {},
  ): Promise<'ok' | 'busy' | 'missing' | 'error'> {
    const host = ttyHostOf(app)
    if (!host || !(await isRunning(host).catch(() => false))) return 'missing'
    const state = await foreground(tty).catch(() => 'unknown')
    if (state !== 'idle') return state === 'busy' ? 'busy' : 'error'
    const script = TAB_SCRIPTS[host][background ? 'runInBackground' : 'run']
    const answer = await answerOf(osa, script, [tty, EMPTY_LINE + command], RUN_TIMEOUT_MS)
    return answer === 'ok' || answer === 'busy' || answer === 'missing' ? answer : 'error'
  }
}
