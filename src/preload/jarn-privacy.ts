import { APP_LEARNING_IPC } from '../shared/ipc/app-learning.ts'
import { FILES_IPC } from '../shared/ipc/files.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { PrivacyGateSettings } from '../shared/ipc/settings.ts'
import type { IpcClient } from './client.ts'

export function createJarnPrivacy({ invokeOp }: IpcClient) {
  const { background, settings } = IPC_DOMAIN
  return {
    /** Returns the resulting settings. */
    set: (patch: Partial<PrivacyGateSettings>) => invokeOp(settings, 'jarn:privacy:set', patch),
    /** Whether the user shares what Jarn learns about apps. */
    readAtlasSharing: () => invokeOp(settings, APP_LEARNING_IPC.readSharing),
    /** Returns the value that is stored now. */
    writeAtlasSharing: (on: boolean) => invokeOp(settings, APP_LEARNING_IPC.writeSharing, on),
    /** The folders that Jarn never touches. */
    blockedFolders: () => invokeOp(background, FILES_IPC.blockedFolders),
    /** Without a path the user chooses the folder. */
    blockFolder: (path?: string) => invokeOp(background, FILES_IPC.blockFolder, path),
    unblockFolder: (path: string) => invokeOp(background, FILES_IPC.unblockFolder, path),
  }
}
