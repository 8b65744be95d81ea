/*
 * Compares the integrity level of a window's process with this program's own, and refuses the
 * window if its level ranks higher.
 */
import { Refusal } from '../../program/commands/command.ts'
import type { OpenWindows } from '../desktop/open-windows.ts'
import { type Processes, rankOf } from '../desktop/processes.ts'

export type Rights = ReturnType<typeof createRights>

/** Windows drops input to programs with more rights, and reports success. */
export function createRights(processes: Pick<Processes, 'integrityOf'>, windows: Pick<OpenWindows, 'pidOf'>) {
  // Read once, when the rights are created.
  const own = processes.integrityOf(process.pid) ?? 'medium'

  const blocksInput = (pid: number): boolean => {
    const integrity = processes.integrityOf(pid)
    // An equal rank passes, and so does a process whose level is unknown.
    return integrity !== undefined && rankOf(integrity) > rankOf(own)
  }

  return {
    own,
    blocksInput,
    checkWindow(window: number): void {
      // A window of 0 means that none was found, and passes.
      if (window && blocksInput(windows.pidOf(window)))
        throw new Refusal('blocked: the program runs as administrator, and Windows drops input to it')
    },
  }
}
