import type { Application } from '../../../platform/application.ts'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { createProcessReaders, processTree } from '../terminals/processes.ts'

/**
 * Finds the app whose entry in the privacy settings counts for Jarn. macOS gives a program that was started in a
 * terminal the terminal's permissions.
 */
export function createCountedApp(
  os: Pick<OperatingSystem, 'name' | 'run'>,
  { packaged }: Pick<Application, 'packaged'>,
) {
  let name = 'Jarn'
  return {
    /** "Jarn" until the processes have been read. */
    countedApp: () => name,
    async findCountedApp(): Promise<void> {
      if (packaged || os.name !== 'darwin') return
      const rows = await createProcessReaders(os).all()
      const own = rows.find(({ pid }) => pid === process.pid)
      name = (own && processTree(rows, process.pid).terminalApp(own)) || name
    },
  }
}
