import type { CodingAgent } from '../../../shared/coding/live-work.ts'
import { codingAgentOfCommand } from './host-terminal.ts'
import { isInteractiveShellComm, type ProcessReaders, type PsRow } from './processes.ts'

/** Only the program's own name counts: a folder called "claude" on its path makes it no agent. */
export const agentOfProcesses = (commands: readonly string[]): CodingAgent | null =>
  commands.map((command) => codingAgentOfCommand(command.split('/').at(-1)!)).find(Boolean) ?? null

const onTty = (rows: readonly PsRow[], tty: string) => rows.filter((row) => `/dev/${row.tty}` === tty)

export const commandsOnTty = (rows: readonly PsRow[], tty: string): string[] =>
  onTty(rows, tty).map(({ comm }) => comm)

export function ttyTabState(rows: readonly PsRow[], tty: string): { agentPid?: number; onlyShell: boolean } {
  const own = onTty(rows, tty)
  return {
    agentPid: own.find(({ comm }) => agentOfProcesses([comm]))?.pid,
    // Terminal starts each shell through `login`, which stays on the tty.
    onlyShell:
      own.length > 0 && own.every(({ comm }) => isInteractiveShellComm(comm) || /(?:^|\/)login$/.test(comm)),
  }
}

/** The working folder of the coding agent on each of these ttys. */
export async function agentCwdsByTty(
  processes: ProcessReaders,
  ttys: readonly string[],
): Promise<Map<string, string>> {
  if (ttys.length === 0) return new Map()
  const rows = await processes.all()
  const agents = ttys.flatMap((tty) => {
    const { agentPid } = ttyTabState(rows, tty)
    return agentPid ? [{ tty, pid: agentPid }] : []
  })
  const folders = await processes.folders(agents.map(({ pid }) => pid))
  return new Map(agents.flatMap(({ tty, pid }) => (folders.has(pid) ? [[tty, folders.get(pid)!]] : [])))
}
