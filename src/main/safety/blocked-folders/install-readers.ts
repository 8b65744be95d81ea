import type { Platform } from '../../../platform/platform.ts'
import { createRunGit } from '../../desktop/toolchain/git/run-git.ts'
import type { Toolchain } from '../../desktop/toolchain/toolchain.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import { announceIfPromptVisible } from '../../permissions/consent-notice.ts'
import { StoredList } from '../../storage/stored-list.ts'
import type { BlockedFolders } from './blocked-folders.ts'
import { createFolderAccessCache, probeTwice } from './folder-access.ts'
import { createFolderReader } from './folder-reader.ts'
import {
  folderAccessLine,
  type GuardedFolders,
  PROTECTED_CHILDREN,
  protectedFolderOf,
} from './guarded-folders.ts'
import { createOpenedFolders } from './opened-folders.ts'

interface ReadersDeps {
  platform: Pick<Platform, 'os'>
  lifecycle: Pick<Lifecycle, 'keep'>
  toolchain: Toolchain
  blockedFolders: BlockedFolders
}

export type FolderReaders = ReturnType<typeof installFolderReaders>

/** The rules for the folders that the user blocked and that macOS guards, and what reads under them. */
export function installFolderReaders({ platform, lifecycle, toolchain, blockedFolders }: ReadersDeps) {
  const { os } = platform
  const isMac = os.name === 'darwin'
  const openedFolders = createOpenedFolders(
    new StoredList(lifecycle.keep('openedFolders'), 'list of opened folders'),
    (folder) => probeTwice({ os, announceIfPromptVisible }, folder),
  )
  const folderAccess = createFolderAccessCache(isMac ? openedFolders.probe : async () => 'granted')
  const guarded: GuardedFolders = {
    folderOf: (path) => protectedFolderOf(os, path),
    isGranted: async (folder) => (await folderAccess(folder)) === 'granted',
    list: () => PROTECTED_CHILDREN.map((name) => os.path.join(os.homeFolder, name)),
    requestLine: (folders) => folderAccessLine(os, folders),
  }
  /** For reads that the user has not asked for: they raise no system prompt. */
  const opened: Pick<GuardedFolders, 'folderOf' | 'isGranted'> = {
    folderOf: guarded.folderOf,
    isGranted: async (folder) => (!isMac || openedFolders.isOpened(folder)) && guarded.isGranted(folder),
  }
  const rest = { system: os.name, blocked: blockedFolders, runGit: createRunGit({ os, toolchain }) }
  return {
    folderAccess,
    guarded,
    opened,
    /** May raise the system's prompt for a folder, because the user asked for something in it. */
    forAsk: createFolderReader({ ...rest, guarded }),
    inBackground: createFolderReader({ ...rest, guarded: opened }),
  }
}
