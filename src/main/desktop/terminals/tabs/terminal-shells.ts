import type { CodingAgent } from '../../../../shared/coding/live-work.ts'
import {
  commandName,
  isInteractiveShellComm,
  isLoginComm,
  NO_TTY,
  type ProcessReaders,
  type PsRow,
  processTree,
} from '../processes.ts'
import { agentOfProcess } from '../tty-agents.ts'
import { foregroundOf } from './foreground.ts'

const TABS_MAX = 48
const CODING_AGENT_CLIS = new Set([
  'claude',
  'codex',
  'gemini',
  'opencode',
  'aider',
  'cursor-agent',
  'amp',
  'goose',
])

/** A terminal tab as its processes show it. Window, place and title join it in `TermTabRow`. */
export interface TerminalShell {
  /** The tab's first process. macOS gives the tty of a closed tab to a later one, which has another process. */
  shellPid: number
  /** Empty when no known application has the tab, as inside tmux. */
  app: string
  /** "/dev/…" */
  tty: string
  /** The folder of the shell that gets the next line. Empty when it is unknown. */
  cwd: string
  /** The newest program that this shell runs; empty when there is none. */
  command: string
  /** A suspended one counts too. */
  agent: { name: CodingAgent; cwd: string } | null
  /** A shell waits for a line. */
  idle: boolean
}

export type ShellTab = Pick<TerminalShell, 'app' | 'tty' | 'cwd' | 'idle'>

export type TtyState = 'idle' | 'busy' | 'unknown'

const isShell = ({ comm }: PsRow) => isInteractiveShellComm(comm)
const isAgentCli = ({ comm }: PsRow) => CODING_AGENT_CLIS.has(commandName(comm))
const newestFirst = (a: PsRow, b: PsRow) => b.pid - a.pid

/** The processes of each tab that the user has opened, with the tab's first one. */
function tabsAmong(rows: readonly PsRow[], ownPid: number) {
  const tree = processTree(rows, ownPid)
  const byTty = Map.groupBy(
    rows.filter(({ tty, comm }) => tty !== NO_TTY && !isLoginComm(comm)),
    ({ tty }) => tty,
  )
  const tabs = [...byTty].flatMap(([tty, own]) => {
    const firsts = own.filter(({ ppid }) => !own.some(({ pid }) => pid === ppid))
    // What a closed tab left running keeps its tty.
    const first = firsts.find(tree.terminalApp) ?? firsts.find(isShell)
    // Coding agents run commands in terminals of their own, which have no window.
    if (!first || tree.startedByJarn(first) || tree.ancestors(first).some(isAgentCli)) return []
    return { tty, own, first, app: tree.terminalApp(first) }
  })
  return { tree, tabs: tabs.slice(0, TABS_MAX) }
}

export function createTerminalShells(processes: ProcessReaders, ownPid = process.pid) {
  /** Which of these shells run a script. A login shell never does. */
  const scriptsAmong = (shells: readonly PsRow[]) =>
    processes.scripts(shells.filter(({ comm }) => !comm.startsWith('-')).map(({ pid }) => pid))

  async function terminalShells(): Promise<TerminalShell[]> {
    const { tree, tabs } = tabsAmong(await processes.all(), ownPid)
    const read = tabs.map(({ own, first, ...tab }) => {
      const foreground = foregroundOf(own)
      const above = foreground ? [foreground.leader, ...tree.ancestors(foreground.leader)] : []
      const shells = above.filter((row) => isShell(row) && own.includes(row))
      return { ...tab, first, foreground, shells, agent: own.find(({ comm }) => agentOfProcess(comm)) }
    })
    const [folders, scripts] = await Promise.all([
      processes.folders(
        read
          .flatMap(({ first, shells, agent }) => [first, ...shells, ...(agent ? [agent] : [])])
          .map(({ pid }) => pid),
      ),
      scriptsAmong(read.flatMap(({ foreground }) => (foreground?.shell ? foreground.leader : []))),
    ])

    /** An agent from npm can run below a Node.js process that only started it. */
    function nameOf(program: PsRow): string {
      const names = [program, ...tree.children(program)].map(({ comm }) => commandName(comm))
      return names.find((name) => CODING_AGENT_CLIS.has(name)) ?? names[0]!
    }

    return read.map(({ app, tty, first, foreground, shells, agent }) => {
      const shell = shells.find(({ pid }) => !scripts.has(pid)) ?? first
      const started = tree.children(shell).flatMap((child) => (isShell(child) ? tree.children(child) : child))
      const programs = isShell(shell) ? started.sort(newestFirst) : [shell]
      return {
        shellPid: first.pid,
        app,
        tty: `/dev/${tty}`,
        cwd: folders.get(shell.pid) ?? '',
        command: programs.map(nameOf).find(Boolean) ?? '',
        agent: agent ? { name: agentOfProcess(agent.comm)!, cwd: folders.get(agent.pid) ?? '' } : null,
        idle: !!foreground?.shell && !scripts.has(foreground.leader.pid),
      }
    })
  }

  return {
    terminalShells,

    /** The tabs of terminal applications. */
    terminalShellTabs: async (): Promise<ShellTab[]> => (await terminalShells()).filter(({ app }) => app),

    /** Nothing may be typed into a tab whose state is "unknown". */
    async ttyForegroundState(tty: string): Promise<TtyState> {
      const name = tty.replace(/^\/dev\//, '')
      const foreground = /^ttys?\d+$/.test(name) ? foregroundOf(await processes.onTty(name)) : null
      if (!foreground) return 'unknown'
      const { leader, shell } = foreground
      return shell && !(await scriptsAmong([leader])).has(leader.pid) ? 'idle' : 'busy'
    },
  }
}
