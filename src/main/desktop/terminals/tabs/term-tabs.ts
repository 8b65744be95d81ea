import type { WorkTerminal } from '../../../../shared/coding/work-context.ts'
import { isTerminalTarget } from '../../focus/app-keys.ts'
import { codingAgentInText } from '../coding-agent-text.ts'
import { codingAgentOfCommand, normalFolder } from '../host-terminal.ts'
import { NO_TTY, type ProcessReaders } from '../processes.ts'
import { agentCwdsByTty, agentOfProcesses, commandsOnTty } from '../tty-agents.ts'
import { parseItermSessionList } from './listings.ts'
import { ITERM_SESSIONS_SCRIPT, type Script, TERMINAL_TABS_SCRIPT } from './scripts.ts'
import type { ShellTab } from './shell-tabs.ts'
import { placeTabs, withTabBars } from './tab-bars.ts'
import { cwdFromTabTitle } from './tab-layout.ts'
import type { TabGroup, TermTabRow } from './tab-row.ts'
import { parseTerminalTabList, terminalRowsFromList } from './terminal-list.ts'
import { type Osa, ttyHostOf } from './tty-io.ts'

const LISTING_TIMEOUT_MS = 3000
const LISTING_MAX_BYTES = 256 * 1024

interface App {
  name: string
  pid: number
  bundle?: string
}

interface TermTabsDeps {
  home: string
  osa: Osa
  processes: ProcessReaders
  /** Empty when the read fails. */
  runningApps(): Promise<App[]>
  frontAppName(): Promise<string>
  tabGroups(pid: number): Promise<TabGroup[]>
  workTerminals(): Promise<readonly WorkTerminal[]>
  shellTabs(): Promise<readonly Pick<ShellTab, 'tty' | 'cwd'>[]>
}

/** The rows of a terminal that can't be scripted, from its titles alone. */
function agentTabRows(
  app: App,
  groups: readonly TabGroup[],
  shells: readonly WorkTerminal[],
  home: string,
): TermTabRow[] {
  const agentIn = (cwd: string) =>
    shells
      .filter((shell) => cwd && normalFolder(shell.cwd) === normalFolder(cwd))
      .map(({ command }) => codingAgentOfCommand(command))
      .find(Boolean) ?? null
  return groups.flatMap((group, window) => {
    const hasBar = group.tabs.length > 0
    return (hasBar ? group.tabs : [{ title: group.title, selected: true }]).map(
      ({ title, selected }, tab) => {
        const cwd = cwdFromTabTitle(title, home)
        // A title with a dash names what runs in the tab, so another shell of the same folder says nothing about it.
        const agent = codingAgentInText([title]) ?? (title.includes(' — ') ? null : agentIn(cwd))
        return { app: app.name, pid: app.pid, window, tab: hasBar ? tab : -1, title, selected, cwd, agent }
      },
    )
  })
}

/** Reads the tabs of the running terminal applications. */
export function createTermTabs(deps: TermTabsDeps) {
  const { home, osa, processes, tabGroups } = deps
  const listing = async (script: Script) =>
    (await osa(script, [], LISTING_TIMEOUT_MS, LISTING_MAX_BYTES)) ?? ''

  /** Some application always runs, so an empty list is a failed read. */
  async function terminalApps(): Promise<App[] | null> {
    const apps = await deps.runningApps()
    return apps.length > 0 ? apps.filter(({ name, bundle = '' }) => isTerminalTarget(name, bundle)) : null
  }

  async function itermRows({ name: app, pid }: App): Promise<TermTabRow[]> {
    const [sessions, rows] = await Promise.all([listing(ITERM_SESSIONS_SCRIPT), processes.all()])
    return parseItermSessionList(sessions).map(({ window, tab, tabs, title, tty, current }) => ({
      app,
      pid,
      window,
      tab: tabs > 1 ? tab : -1,
      title,
      selected: current,
      cwd: cwdFromTabTitle(title, home),
      agent: agentOfProcesses(commandsOnTty(rows, tty)),
      tty,
    }))
  }

  async function rowsOf(app: App): Promise<TermTabRow[]> {
    const host = ttyHostOf(app.name)
    const sessions = host === 'iterm' ? await itermRows(app) : []
    if (sessions.length > 0) return sessions
    const [groups, tabs] = await Promise.all([
      tabGroups(app.pid),
      host === 'terminal' ? listing(TERMINAL_TABS_SCRIPT) : '',
    ])
    const list = parseTerminalTabList(tabs)
    return list.length > 0
      ? withTabBars(terminalRowsFromList(list, app.pid, home), groups)
      : agentTabRows(app, groups, await deps.workTerminals().catch(() => []), home)
  }

  return {
    /** Null when the running applications can't be read. */
    async termTabsNow(): Promise<TermTabRow[] | null> {
      const apps = await terminalApps()
      if (!apps?.length) return apps && []
      const rows = placeTabs((await Promise.all(apps.map(rowsOf))).flat())
      const [folders, shells] = await Promise.all([
        agentCwdsByTty(
          processes,
          rows.flatMap(({ tty, agent }) => (agent && tty) || []),
        ),
        rows.some(({ tty }) => tty) ? deps.shellTabs().catch(() => []) : [],
      ])
      console.log(
        `[jarn-loop] term tabs ${rows.length}, by tty ${rows.filter(({ tty }) => tty).length}, in a tab bar ${rows.filter(({ bar }) => bar).length}`,
      )
      return rows.map((row) => {
        const cwd = folders.get(row.tty ?? '')
        if (cwd) return { ...row, cwd, cwdFromAgent: true }
        // Terminal's titles hold no path unless the user's shell writes one there.
        const shell = shells.find(({ tty }) => tty === row.tty)
        return shell?.cwd ? { ...row, cwd: shell.cwd } : row
      })
    },

    /** Changes when a terminal's processes, the terminal applications or the front terminal do. */
    async termTabsSignature(): Promise<string | null> {
      const apps = await terminalApps()
      if (!apps?.length) return apps && ''
      const [rows, front] = await Promise.all([processes.all(), deps.frontAppName()])
      if (rows.length === 0) return null
      return JSON.stringify([
        apps.map(({ name, pid }) => [name, pid, name === front]),
        rows
          .filter(({ tty }) => tty !== NO_TTY)
          .map(({ tty, comm }) => `${tty} ${comm}`)
          .sort(),
      ])
    },
  }
}
