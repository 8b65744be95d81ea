import type { SystemName } from '../../../../platform/operating-system.ts'
import type { Terminals } from '../../../desktop/terminals/install.ts'
import { isTtyPath } from '../../../desktop/terminals/tabs/listings.ts'
import { NEW_TAB_SCRIPT } from '../../../desktop/terminals/tabs/scripts.ts'
import { quoteArg } from '../../../safety/commands/shell/word.ts'
import type { JudgeLine } from '../commands/line-policy.ts'
import type { OpeningAsk } from '../open/deps.ts'

const NEW_TAB_TIMEOUT_MS = 8000
const ANSWER_MAX_BYTES = 4096

interface ShellWorkDeps {
  system: SystemName
  terminals: Pick<Terminals, 'osa' | 'runInShellTab' | 'terminalShellTabs'>
  judgeLine: JudgeLine
  intendedRaise(): void
}

/** One ask's work in the user's shell tabs. It notes what it touches, for the tiling after the ask. */
export function createShellWork(
  { system, terminals, judgeLine, intendedRaise }: ShellWorkDeps,
  ask: OpeningAsk,
) {
  const { ttys, openedApps } = ask.footprint
  return {
    /** Judges the line in the folder that the tab stands in now. */
    async commandPolicy(line: string, tab: { tty?: string; cwd?: string }) {
      const live = (await terminals.terminalShellTabs().catch(() => [])).find(({ tty }) => tty === tab.tty)
      return judgeLine(ask.askId, line, live?.cwd || tab.cwd || '')
    },

    async runInShell(tab: { tty: string; app: string }, text: string, signal: AbortSignal) {
      if (signal.aborted) return 'error'
      intendedRaise()
      return terminals.runInShellTab(tab, text)
    },

    async newShellTab(folder: string, command: string, signal: AbortSignal) {
      if (!signal.aborted) await ask.beforeOpen()
      if (signal.aborted || system !== 'darwin')
        return { ok: false, error: signal.aborted ? 'cancelled' : 'unsupported' } as const
      // The line is typed into the shell, which takes control characters as keys even inside quotes.
      if (/\p{Cc}/u.test(folder)) return { ok: false, error: 'bad_folder' } as const
      openedApps.add('Terminal')
      // With `eval`, no part of a command such as "a; b" runs when the folder can't be entered.
      const line = `cd -- ${quoteArg(folder)} && ${/[;&|\n]/.test(command) ? `eval ${quoteArg(command)}` : command || ':'}`
      const tty =
        (await terminals.osa(NEW_TAB_SCRIPT, [line], NEW_TAB_TIMEOUT_MS, ANSWER_MAX_BYTES))?.trim() ?? ''
      if (!isTtyPath(tty)) return { ok: false, error: 'terminal' } as const
      ttys.add(tty)
      return { ok: true, tty, app: 'Terminal' } as const
    },

    /** `handOver` gives the goal to the coding agent. */
    async handoff<Result>(
      request: { tty?: string; frontSession?: boolean },
      handOver: () => Promise<Result>,
    ): Promise<Result> {
      if (request.tty) ttys.add(request.tty)
      if (!request.frontSession) {
        await ask.beforeOpen()
        openedApps.add('Terminal')
      }
      return handOver()
    },
  }
}
