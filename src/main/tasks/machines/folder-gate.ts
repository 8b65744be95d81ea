import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { FolderAccess } from '../../safety/blocked-folders/folder-access.ts'
import {
  folderAccessLine,
  isLibraryPath,
  protectedFolderOf,
} from '../../safety/blocked-folders/guarded-folders.ts'
import { BackgroundWorkerPause } from '../contract/pause.ts'

interface FolderGateDeps {
  os: Pick<OperatingSystem, 'name' | 'path' | 'homeFolder'>
  /** Asks anew each time, because the user may have answered the system's prompt meanwhile. */
  probe: FolderAccess
}

/**
 * Returns a function that pauses a task while macOS keeps its folder from the application. A read there would wait for
 * the user's answer to the system's prompt, and block the whole process.
 */
export const createFolderGate = ({ os, probe }: FolderGateDeps) =>
  async function folderGate(projectPath: string): Promise<void> {
    if (os.name !== 'darwin') return
    const folder = protectedFolderOf(os, projectPath) || (isLibraryPath(os, projectPath) ? projectPath : '')
    if (!folder || (await probe(folder).catch(() => 'unknown')) === 'granted') return
    throw new BackgroundWorkerPause(
      `${folderAccessLine(os, [folder])} The task resumes from here once access is allowed.`,
    )
  }
