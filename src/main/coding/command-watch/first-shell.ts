import { isInteractiveShellComm, type PsRow, processTree } from '../../desktop/terminals/processes.ts'

/** The process id of the shell that a terminal tab began with. Its commands start further shells. */
export function firstShellOf(rows: readonly PsRow[]): number | undefined {
  const { ancestors } = processTree(rows, process.pid)
  const isShell = ({ comm }: PsRow) => isInteractiveShellComm(comm)
  return rows.find((row) => isShell(row) && !ancestors(row).some(isShell))?.pid
}
