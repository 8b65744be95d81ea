import type { AgentSession } from '../../../shared/coding/live-work.ts'
import { normalFolder } from '../../desktop/terminals/host-terminal.ts'
import { NO_TTY, type ProcessReaders } from '../../desktop/terminals/processes.ts'
import { agentOfProcess } from '../../desktop/terminals/tty-agents.ts'

type Session = Pick<AgentSession, 'sessionId' | 'agent' | 'projectPath' | 'pid'>

/**
 * The terminal of each session, by session id. Codex keeps a thread open in a service without a terminal, so its terminal
 * is that of the one Codex program which stands in the thread's folder.
 */
export async function sessionTtys(
  processes: Pick<ProcessReaders, 'all' | 'folders'>,
  sessions: readonly Session[],
): Promise<Map<string, string>> {
  const live = sessions.filter(({ pid }) => pid)
  if (live.length === 0) return new Map()
  const onTtys = (await processes.all()).filter(({ tty }) => tty !== NO_TTY)
  const ttys = new Map<string, string>()
  for (const { sessionId, pid } of live) {
    const row = onTtys.find((each) => each.pid === pid)
    if (row) ttys.set(sessionId, `/dev/${row.tty}`)
  }

  const apart = live.filter(({ agent, sessionId }) => agent === 'codex' && !ttys.has(sessionId))
  const programs = apart.length > 0 ? onTtys.filter(({ comm }) => agentOfProcess(comm) === 'codex') : []
  const folders = await processes.folders(programs.map(({ pid }) => pid))
  for (const { sessionId, projectPath } of apart) {
    const inFolder = (path = '') => normalFolder(path) === normalFolder(projectPath)
    const found = new Set(programs.filter(({ pid }) => inFolder(folders.get(pid))).map(({ tty }) => tty))
    const isOnly = apart.filter((other) => inFolder(other.projectPath)).length === 1
    if (found.size === 1 && isOnly) ttys.set(sessionId, `/dev/${[...found][0]}`)
  }
  return ttys
}
