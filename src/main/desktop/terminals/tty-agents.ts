import type { CodingAgent } from '../../../shared/coding/live-work.ts'
import { codingAgentOfCommand } from './host-terminal.ts'
import { isInteractiveShellComm, isLoginComm, type PsRow } from './processes.ts'

/** Only the program's own name counts: a folder called "claude" on its path makes it no agent. */
export const agentOfProcess = (comm: string): CodingAgent | null =>
  codingAgentOfCommand(comm.split('/').at(-1)!)

export function ttyTabState(rows: readonly PsRow[], tty: string): { agentPid?: number; onlyShell: boolean } {
  const own = rows.filter((row) => `/dev/${row.tty}` === tty)
  return {
    agentPid: own.find(({ comm }) => agentOfProcess(comm))?.pid,
    onlyShell: own.length > 0 && own.every(({ comm }) => isInteractiveShellComm(comm) || isLoginComm(comm)),
  }
}
