import { open } from 'node:fs/promises'
import { join } from 'node:path'
import type { SystemName } from '../../../../platform/operating-system.ts'
import { errorCode } from '../../../storage/disk-full.ts'

export type FullDiskAccess = 'granted' | 'denied' | 'unknown'

/** Files that macOS lets only programs with Full Disk Access open. */
const GUARDED_FILES = ['Library/Messages/chat.db', 'Library/Application Support/com.apple.TCC/TCC.db']

/** Whether macOS lets Jarn read the user's messages. There is no other way to ask than to try. */
export async function fullDiskAccessState(home: string, system: SystemName): Promise<FullDiskAccess> {
  if (system !== 'darwin') return 'unknown'
  for (const path of GUARDED_FILES) {
    try {
      await (await open(join(home, path))).close()
      return 'granted'
    } catch (error) {
      if (['EPERM', 'EACCES'].includes(errorCode(error) ?? '')) return 'denied'
    }
  }
  return 'unknown'
}
