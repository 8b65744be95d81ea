/*
 * Builds the list of blocked folders over the settings store, and turns its two callbacks for
 * trouble into notices on the island.
 */
import type { Platform } from '../../../platform/platform.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import type { Storage } from '../../storage/install.ts'
import { postIslandNotice } from '../../surfaces/island-notices.ts'
import { createBlockedFolders } from './blocked-folders.ts'

const LOST =
  'Jarn could not read which folders you blocked, so it opens none of your folders. Set them again in Settings, under Blocked folders.'
const UNSAVED =
  'Your list of blocked folders could not be saved yet. It applies all the same, and Jarn keeps trying to save it.'

interface BlockedFoldersDeps {
  platform: Platform
  lifecycle: Lifecycle
  storage: Storage
}

export function installBlockedFolders({ platform, lifecycle, storage }: BlockedFoldersDeps) {
  const blockedFolders = createBlockedFolders({
    store: storage.settings,
    os: platform.os,
    env: process.env,
    onLost: () => postIslandNotice(LOST),
    onUnsaved: () => postIslandNotice(UNSAVED),
  })
  // Asking for the list loads it if nothing has done so yet, and the result is dropped. A lost
  // list is thus reported by this step, not at the first path that is checked.
  lifecycle.onStart('blocked folders', () => void blockedFolders.list())
  return blockedFolders
}
