import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { AgentSession } from '../../../shared/coding/live-work.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { pickHostTerminal } from '../../desktop/terminals/host-terminal.ts'
import type { Terminals } from '../../desktop/terminals/install.ts'
import { type PsRow, processTree } from '../../desktop/terminals/processes.ts'
import { sessionTtys } from './session-ttys.ts'

const OPEN_TIMEOUT_MS = 8000
const APP_BUNDLE = /^(.*?\.app)\//

type RaisableSession = Pick<AgentSession, 'sessionId' | 'agent' | 'projectPath' | 'hostApp' | 'pid'>

type RaisedSession =
  { ok: true; how: 'tab' | 'app'; app: string } | { ok: false; how: 'none'; detail: string }

interface RaiseDeps {
  os: Pick<OperatingSystem, 'run'>
  terminals: Pick<Terminals, 'processes' | 'ttyIo' | 'getActiveWorkContext'>
}

/** The bundle of the outermost application that a process belongs to. */
export function owningApp(pid: number, rows: readonly PsRow[], ownPid = process.pid): string | undefined {
  const tree = processTree(rows, ownPid)
  const row = rows.find((each) => each.pid === pid)
  if (!row || tree.startedByJarn(row)) return undefined
  return [row, ...tree.ancestors(row)].map(({ comm }) => APP_BUNDLE.exec(comm)?.[1]).findLast(Boolean)
}

/** Returns the terminal applications to try for a tab, the session's own first. */
export const terminalAppsOf = (hostApp: string): string[] => [
  ...new Set([hostApp, 'Terminal', 'iTerm'].filter(Boolean)),
]

/** Brings a session's terminal tab to the front, or else the application that it runs in. */
export function createSessionRaiser({ os, terminals }: RaiseDeps) {
  const { processes, ttyIo } = terminals

  async function raiseTab(session: RaisableSession): Promise<{ tty: string; app: string } | null> {
    const tty = (await sessionTtys(processes, [session])).get(session.sessionId)
    if (!tty) return null
    for (const app of terminalAppsOf(session.hostApp))
      if ((await ttyIo.raise(tty, app)).ok) return { tty, app }
    return null
  }

  async function openApp(app: string): Promise<boolean> {
    const { code } = await os.run('/usr/bin/open', ['-a', app], { timeoutMs: OPEN_TIMEOUT_MS })
    return code === 0
  }

  async function hostAppOf({ hostApp, agent, projectPath }: RaisableSession): Promise<string> {
    if (hostApp || agent !== 'codex') return hostApp
    const host = pickHostTerminal(projectPath, (await terminals.getActiveWorkContext()).terminals, agent)
    return host && host.app !== 'shell' ? host.app : ''
  }

  return async function raiseSession(session: RaisableSession): Promise<RaisedSession> {
    const none = (detail: string) => ({ ok: false, how: 'none', detail }) as const
    try {
      const tab = await raiseTab(session)
      if (tab) return { ok: true, how: 'tab', app: tab.app }
      const rows = await processes.all()
      const bundle = session.pid && owningApp(session.pid, rows)
      if (bundle && (await openApp(bundle)))
        return {
          ok: true,
          how: 'app',
          app: bundle
            .split('/')
            .at(-1)!
            .replace(/\.app$/, ''),
        }
      const app = await hostAppOf(session)
      // Opening an application that does not run would show an empty one.
      const isRunning = rows.some(({ comm }) => comm.toLowerCase().includes(`/${app.toLowerCase()}.app/`))
      if (app && isRunning && (await openApp(app))) return { ok: true, how: 'app', app }
      if (session.pid) return none('no scriptable tab or running host app')
      return none(app ? `${app} is not running` : 'session process not running')
    } catch (error) {
      return none(messageOf(error))
    }
  }
}
