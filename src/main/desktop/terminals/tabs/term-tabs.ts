import { basename } from 'node:path'
import { isTerminalTarget } from '../../focus/app-keys.ts'
import { codingAgentInText } from '../coding-agent-text.ts'
import { normalFolder } from '../host-terminal.ts'
import { NO_TTY, type ProcessReaders } from '../processes.ts'
import { parseItermSessionList } from './listings.ts'
import { ITERM_SESSIONS_SCRIPT, type Script, TERMINAL_TABS_SCRIPT } from './scripts.ts'
import { placeTabs, withTabBars } from './tab-bars.ts'
import { cwdFromTabTitle } from './tab-layout.ts'
import { barTitleKey, type ListedTab, type TabGroup, type TermTabRow } from './tab-row.ts'
import { parseTerminalTabList, terminalRowsFromList } from './terminal-list.ts'
import type { TerminalShell } from './terminal-shells.ts'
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
  processes: Pick<ProcessReaders, 'all'>
  /** Empty when the read fails. */
  runningApps(options: { fresh: boolean }): Promise<App[]>
  /** False while a script for the app would make the system ask the user. */
  isAutomationDecided(app: string): Promise<boolean>
  frontAppName(): Promise<string>
  tabGroups(pid: number): Promise<TabGroup[]>
  terminalShells(): Promise<readonly TerminalShell[]>
}

/** The tabs of a terminal that can't be scripted, as its windows show them. */
const shownTabs = ({ name: app, pid }: App, groups: readonly TabGroup[]): ListedTab[] =>
  groups.flatMap(({ title: windowTitle, tabs }, window) => {
    const hasBar = tabs.length > 0
    return (hasBar ? tabs : [{ title: windowTitle, selected: true }]).map(({ title, selected }, tab) => ({
      app,
      pid,
      window,
      tab: hasBar ? tab : -1,
      title,
      selected,
    }))
  })

const folderOf = ({ cwd, agent }: TerminalShell) => agent?.cwd || cwd

/**
 * Finds the processes of a tab in a terminal that tells no tty: by the folder in its title, where one tab and one shell have
 * it, else where the application has one of each.
 */
function shellOfUnscripted(
  tab: ListedTab,
  tabs: readonly ListedTab[],
  shells: readonly TerminalShell[],
  home: string,
): TerminalShell | undefined {
  const stands = ({ title }: ListedTab, shell: TerminalShell) => {
    const folder = folderOf(shell)
    const [shown = ''] = title.split(' — ')
    return folder !== '' && (cwdFromTabTitle(title, home) === folder || shown.trim() === basename(folder))
  }
  const [named, ...others] = shells.filter((shell) => stands(tab, shell))
  if (named && others.length === 0 && tabs.filter((other) => stands(other, named)).length === 1) return named
  return shells.length === 1 && tabs.length === 1 ? shells[0] : undefined
}

/** Joins the listed tabs with their processes. */
function joinTabs(tabs: readonly ListedTab[], shells: readonly TerminalShell[], home: string): TermTabRow[] {
  return tabs.map((tab) => {
    const { title, tty, app } = tab
    const ofApp = shells.filter((shell) => shell.app.toLowerCase() === app.toLowerCase())
    const shell = tty
      ? shells.find((each) => each.tty === tty)
      : shellOfUnscripted(
          tab,
          tabs.filter((other) => other.app === app),
          ofApp,
          home,
        )
    if (shell)
      return {
        ...tab,
        cwd: folderOf(shell) || cwdFromTabTitle(title, home),
        agent: shell.agent?.name ?? null,
        shellPid: shell.shellPid,
      }
    const cwd = cwdFromTabTitle(title, home)
    // A title with a dash names what runs in the tab, so another tab of the same folder says nothing about it.
    const twin =
      cwd && !tty && !title.includes(' — ')
        ? ofApp.find((each) => each.agent && normalFolder(folderOf(each)) === normalFolder(cwd))
        : undefined
    return { ...tab, cwd, agent: codingAgentInText([title]) ?? twin?.agent?.name ?? null }
  })
}

/** Reads the tabs of the running terminal applications. */
export function createTermTabs(deps: TermTabsDeps) {
  const { home, osa, processes, tabGroups } = deps
  const listing = async (script: Script) =>
    (await osa(script, [], LISTING_TIMEOUT_MS, LISTING_MAX_BYTES)) ?? ''

  /** Some application always runs, so an empty list is a failed read. */
  async function terminalApps(): Promise<App[] | null> {
    const apps = await deps.runningApps({ fresh: true })
    return apps.length > 0 ? apps.filter(({ name, bundle = '' }) => isTerminalTarget(name, bundle)) : null
  }

  async function areDecided(apps: App[]): Promise<boolean> {
    const scripted = apps.filter(({ name }) => ttyHostOf(name))
    return !(await Promise.all(scripted.map(({ name }) => deps.isAutomationDecided(name)))).includes(false)
  }

  async function itermTabs({ name: app, pid }: App): Promise<ListedTab[]> {
    return parseItermSessionList(await listing(ITERM_SESSIONS_SCRIPT)).map(
      ({ window, tab, tabs, title, tty, current }) => ({
        app,
        pid,
        window,
        tab: tabs > 1 ? tab : -1,
        title,
        selected: current,
        tty,
      }),
    )
  }

  async function tabsOf(app: App): Promise<ListedTab[]> {
    const host = ttyHostOf(app.name)
    const sessions = host === 'iterm' ? await itermTabs(app) : []
    if (sessions.length > 0) return sessions
    const [groups, tabs] = await Promise.all([
      tabGroups(app.pid),
      host === 'terminal' ? listing(TERMINAL_TABS_SCRIPT) : '',
    ])
    const list = parseTerminalTabList(tabs)
    return list.length > 0 ? withTabBars(terminalRowsFromList(list, app.pid), groups) : shownTabs(app, groups)
  }

  return {
    /** Null when the running applications can't be read. */
    async termTabsNow(): Promise<TermTabRow[] | null> {
      const apps = await terminalApps()
      if (!apps?.length) return apps && []
      const [listed, shells] = await Promise.all([
        Promise.all(apps.map(tabsOf)),
        deps.terminalShells().catch(() => []),
      ])
      const rows = joinTabs(placeTabs(listed.flat()), shells, home)
      console.log(
        `[jarn-loop] term tabs ${rows.length}, by tty ${rows.filter(({ tty }) => tty).length}, in a tab bar ${rows.filter(({ bar }) => bar).length}`,
      )
      return rows
    },

    /** False while `termTabsNow` would make the system ask the user whether Jarn may control a terminal. */
    async canListTermTabsUnasked(): Promise<boolean> {
      // An older list could lack a terminal that was opened just before the ask, and the listing would then ask about it.
      const apps = await terminalApps()
      return apps !== null && areDecided(apps)
    },

    /**
     * Changes when the terminal applications, their processes, the titles of their windows or what is in front do. Null also
     * while a listing would make the system ask the user.
     */
    async termTabsSignature(): Promise<string | null> {
      const apps = await terminalApps()
      if (!apps?.length) return apps && ''
      if (!(await areDecided(apps))) return null
      const [rows, front, windows] = await Promise.all([
        processes.all(),
        deps.frontAppName(),
        Promise.all(apps.map(({ pid }) => tabGroups(pid))),
      ])
      if (rows.length === 0) return null
      return JSON.stringify([
        apps.map(({ name, pid }) => [name, pid, name === front]),
        windows.map((groups) =>
          groups.map(({ title, tabs }) => [barTitleKey(title), tabs.findIndex(({ selected }) => selected)]),
        ),
        rows
          .filter(({ tty }) => tty !== NO_TTY)
          .map(({ tty, comm }) => `${tty} ${comm}`)
          .sort(),
      ])
    },
  }
}
