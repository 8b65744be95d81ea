import { FILES_IPC } from '../shared/ipc/files.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { PrivacyGateSettings } from '../shared/ipc/settings.ts'
import type { IpcClient } from './client.ts'

export function createJarnPrivacy({ invokeOp }: IpcClient) {
  const { background } = IPC_DOMAIN
  return {
    /** Returns the resulting settings. */
    set: (patch: Partial<PrivacyGateSettings>) => invokeOp(IPC_DOMAIN.settings, 'jarn:privacy:set', patch),
    /** The folders that Jarn never touches. */
    blockedFolders: () => invokeOp(background, FILES_IPC.blockedFolders),
    /** Without a path the user chooses the folder. */
    blockFolder: (path?: string) => invokeOp(background, FILES_IPC.blockFolder, path),
    unblockFolder: (path: string) => invokeOp(background, FILES_IPC.unblockFolder, path),
  }
}
