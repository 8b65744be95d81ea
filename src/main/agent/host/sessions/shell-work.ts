import type { SystemName } from '../../../../platform/operating-system.ts'
import type { HandOff } from '../../../coding/hand-off/hand-off.ts'
import type { WinShellTabs } from '../../../coding/windows/shell-tabs.ts'
import type { Terminals } from '../../../desktop/terminals/install.ts'
import { isTtyPath } from '../../../desktop/terminals/tabs/listings.ts'
import { NEW_TAB_SCRIPT } from '../../../desktop/terminals/tabs/scripts.ts'
import type { PolicyContext } from '../../../safety/commands/context.ts'
import { quoteArg } from '../../../safety/commands/shell/word.ts'
import { normPath } from '../../names/path-key.ts'
import { realPathOf } from '../../tools/files/disk.ts'
import type { OpenedTab, ShellPlace, TabWork } from '../../tools/session/deps.ts'
import type { JudgeLine } from '../commands/line-policy.ts'
import type { OpeningAsk } from '../open/deps.ts'

const NEW_TAB_TIMEOUT_MS = 8000
const ANSWER_MAX_BYTES = 4096

interface ShellWorkDeps {
  system: SystemName
  terminals: Pick<Terminals, 'osa' | 'runInShellTab' | 'terminalShellTabs'>
  judgeLine: JudgeLine
  /** What runs on this computer. */
  programs(): Promise<PolicyContext['programs']>
  intendedRaise(): void
  handOff: HandOff
  /** Jarn's own tabs on Windows. */
  windowsTabs?: Pick<WinShellTabs, 'folderOf' | 'open' | 'run'>
}

/** The shell's own folder is read without symbolic links, which a project's path may have. */
async function isSameFolder(a: string, b: string): Promise<boolean> {
  if (normPath(a) === normPath(b)) return true
  const [realA, realB] = await Promise.all([a, b].map(realPathOf))
  return !!realA && realA === realB
}

/** One ask's work in the user's shell tabs. It notes what it touches, for the tiling after the ask. */
export function createShellWork(
  { system, terminals, judgeLine, programs, intendedRaise, handOff, windowsTabs }: ShellWorkDeps,
  ask: OpeningAsk,
): TabWork {
  const { ttys, openedApps, running } = ask.footprint

  async function folderOf(tab: ShellPlace): Promise<string> {
    if (windowsTabs) return (await windowsTabs.folderOf(tab.tty)) || tab.cwd || ''
    const live = (await terminals.terminalShellTabs().catch(() => [])).find(({ tty }) => tty === tab.tty)
    return live?.cwd || tab.cwd || ''
  }

  /** Types a line into a new window of Terminal. */
  async function openWindow(line: string, signal: AbortSignal): Promise<OpenedTab> {
    if (!signal.aborted) await ask.beforeOpen()
    if (signal.aborted || system !== 'darwin')
      return { ok: false, error: signal.aborted ? 'cancelled' : 'unsupported' }
    openedApps.add('Terminal')
    const tty =
      (await terminals.osa(NEW_TAB_SCRIPT, [line], NEW_TAB_TIMEOUT_MS, ANSWER_MAX_BYTES))?.trim() ?? ''
    if (!isTtyPath(tty)) return { ok: false, error: 'terminal' }
    ttys.add(tty)
    return { ok: true, tty, app: 'Terminal' }
  }

  return {
    folderOf,

    async idleShellIn(folder) {
      const idle = (await terminals.terminalShellTabs().catch(() => [])).filter((tab) => tab.idle && tab.cwd)
      const isThere = await Promise.all(idle.map(({ cwd }) => isSameFolder(cwd, folder)))
      const [only, ...others] = idle.filter((_, at) => isThere[at])
      return others.length === 0 ? only : undefined
    },

    async commandPolicy(line, folder) {
      const judged = judgeLine(ask.askId, line, folder)
      // Only a line that would be asked about is worth a look at what runs.
      const verdict =
        judged.verdict === 'ask' ? judgeLine(ask.askId, line, folder, { programs: await programs() }) : judged
      const onlyReads =
        verdict.verdict === 'allow' && judgeLine(ask.askId, line, folder, { ownData: [] }).verdict === 'allow'
      return { ...verdict, onlyReads }
    },

    async runInShell(tab, folder, line, signal) {
      if (!(await isSameFolder(await folderOf(tab), folder))) return 'moved'
      if (signal.aborted) return 'error'
      intendedRaise()
      return windowsTabs ? windowsTabs.run(tab.tty, line) : terminals.runInShellTab(tab, line)
    },

    async newShellTab(folder, command, signal) {
      // The line is typed into the shell, which takes control characters as keys even inside quotes.
      if (/\p{Cc}/u.test(folder)) return { ok: false, error: 'bad_folder' }
      if (windowsTabs && !signal.aborted) {
        await ask.beforeOpen()
        const opened = await windowsTabs.open(folder, command)
        if (opened.ok) ttys.add(opened.tty)
        return opened
      }
      // With `eval`, no part of a command such as "a; b" runs when the folder can't be entered.
      const inFolder = /[;&|\n]/.test(command) ? `eval ${quoteArg(command)}` : command || ':'
      return openWindow(`cd -- ${quoteArg(folder)} && ${inFolder}`, signal)
    },

    noteRunning: (command) => void running.set(command.tty, command),
    noteEnded: (tty) => void running.delete(tty),

    async handOff(request, signal) {
      await ask.beforeOpen()
      const started = await handOff(request, (_dir, line) => openWindow(line, signal))
      if (started.ok) ttys.add(started.tty)
      return started
    },
  }
}
