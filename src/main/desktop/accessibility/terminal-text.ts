import type { SystemName } from '../../../platform/operating-system.ts'
import type { AxRpcReply } from '../../../shared/desktop/helper/daemon.ts'
import { asObject, type JsonObject, textOr } from '../../../shared/util/json.ts'
import type { ErrorContext } from '../../logging/error-reports.ts'
import type { RunHelper } from '../helper/run-result.ts'
import { axExitFacts } from './helper-reads.ts'

const TERMINAL_TEXT_KILL_MS = 2500
const TERMINAL_TEXT_MAX_BYTES = 256 * 1024
const TEXT_MAX = 12_000
const TITLE_MAX = 300

export interface TerminalText {
  /** The end of what the terminal shows. */
  text: string
  title: string
  /** "accessibility" when there is text. */
  source: '' | 'accessibility'
  truncated: boolean
  /** The terminal that was read. */
  app?: string
  /** Why there is no text. */
  error?: string
}

interface TerminalTextDeps {
  os: { name: SystemName }
  axBinaryPath(): string | null
  /** The operation of the helper daemon. */
  terminalText(pid: number): Promise<AxRpcReply>
  runHelperOnce: RunHelper
  axControlAllowed(): boolean
  runningAppsDetailed(): Promise<{ name: string; pid: number }[]>
  reportError(error: unknown, context: ErrorContext): void
  now?(): number
}

const TERMINAL_APP_NAMES: ReadonlySet<string> = new Set(
  'terminal iterm iterm2 warp ghostty kitty alacritty wezterm hyper tabby rio'.split(' '),
)

/** Patterns for terminals named in a text, each with its application's names. */
const HINTS: readonly [RegExp, string[]][] = [
  [/^\s*terminal\s*$|\b(?:apple|macos|mac)\s+terminal\b/, ['terminal']],
  [/\biterm2?\b/, ['iterm', 'iterm2']],
  [/\bwarp\b/, ['warp']],
  [/\bghostty\b/, ['ghostty']],
  [/\bkitty\b/, ['kitty']],
  [/\balacritty\b/, ['alacritty']],
  [/\bwezterm\b/, ['wezterm']],
]

const nameOf = ({ name }: { name: string }) => name.trim().toLowerCase()
const nothing = (error: string): TerminalText => ({
  text: '',
  title: '',
  source: '',
  truncated: false,
  error,
})

/** Returns a reader of the running terminal's text, or that of the one which the hint names. */
export function createTerminalTextReader(deps: TerminalTextDeps) {
  const { os, axBinaryPath, axControlAllowed, runningAppsDetailed, reportError, now = Date.now } = deps

  async function read(pid: number): Promise<JsonObject> {
    const served = await deps.terminalText(pid)
    if (served.ok) return served.result
    if (typeof served.error.data?.error === 'string') return served.error.data
    if (!axControlAllowed()) return { error: 'unavailable' }
    const limits = { timeout: TERMINAL_TEXT_KILL_MS, maxBuffer: TERMINAL_TEXT_MAX_BYTES }
    const { stdout } = await deps.runHelperOnce(['terminaltext', String(pid)], limits)
    return asObject(JSON.parse(stdout.trim() || '{}')) ?? {}
  }

  return async function getTerminalText(appHint = ''): Promise<TerminalText> {
    if (os.name !== 'darwin' || !axControlAllowed()) return nothing('unavailable')
    if (!axBinaryPath()) return nothing('helper-unavailable')
    const running = await runningAppsDetailed().catch(() => [])
    const terminals = running.filter((app) => TERMINAL_APP_NAMES.has(nameOf(app)))
    const named = HINTS.find(([pattern]) => pattern.test(appHint.toLowerCase()))?.[1]
    const candidates = terminals.filter((app) => !named || named.includes(nameOf(app)))
    const [terminal] = candidates
    if (!terminal) return nothing(named ? 'named-terminal-not-running' : 'no-terminal')
    if (candidates.length > 1) return nothing('ambiguous-terminal')

    const started = now()
    try {
      const reply = await read(terminal.pid)
      const text = textOr(reply.text, '').slice(-TEXT_MAX)
      return {
        text,
        title: textOr(reply.title, '').slice(0, TITLE_MAX),
        source: text && reply.source === 'accessibility' ? 'accessibility' : '',
        truncated: reply.truncated === true,
        app: terminal.name,
        ...(textOr(reply.error, '') && { error: textOr(reply.error, '') }),
      }
    } catch (error) {
      reportError('jarn-ax helper exited abnormally on a terminal text read', {
        where: 'a11y.terminaltext',
        data: axExitFacts(error, 'terminaltext', now() - started),
      })
      return nothing('read-failed')
    }
  }
}
