import type { Platform } from '../../../platform/platform.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import type { Storage } from '../../storage/install.ts'
import { createBlockedFolders } from './blocked-folders.ts'

interface BlockedFoldersDeps {
  platform: Platform
  lifecycle: Lifecycle
  storage: Storage
}

export function installBlockedFolders({ platform, lifecycle, storage }: BlockedFoldersDeps) {
  const blockedFolders = createBlockedFolders({ store: storage.settings, os: platform.os, env: process.env })
  lifecycle.onStart('blocked folders', () => void blockedFolders.list())
  return blockedFolders
}
