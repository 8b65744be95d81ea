import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { RunningProgram } from '../../safety/commands/context.ts'
import { groupsBelow, listenersOf, listProcesses } from './ledger/process-list.ts'

/**
 * What runs on this computer, for the command policy. `own` are the processes that the caller has started, each with a
 * process group of its own. Undefined where it can't be told.
 */
export async function runningPrograms(
  os: Pick<OperatingSystem, 'run'>,
  own: readonly number[] = [],
): Promise<RunningProgram[] | undefined> {
  const [rows, ports] = await Promise.all([listProcesses(os), listenersOf(os)])
  const ownGroups = new Set(own.flatMap((leader) => groupsBelow(rows, leader)))
  if (rows.length === 0) return undefined
  return rows.map(({ pid, pgid, command }) => ({
    pid,
    command,
    ports: ports.get(pid) ?? [],
    isOwn: ownGroups.has(pgid),
  }))
}
