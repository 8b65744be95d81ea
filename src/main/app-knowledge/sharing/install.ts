/*
 * Decides whether learned application knowledge may be shared, and gives that decision to the
 * settings handlers and the uploader. Sharing is on until turned off, but any doubt about the
 * stored choice counts as off. The handlers are registered at start and accept calls from the
 * island alone.
 */
import { z } from 'zod'
import type { Platform } from '../../../platform/platform.ts'
import { APP_LEARNING_IPC } from '../../../shared/ipc/app-learning.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import type { CallAsUser } from '../../backend/call-as-user.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import type { Storage } from '../../storage/install.ts'
import { createAtlasUploader } from './uploader.ts'

const SHARING_KEY = 'privacy.shareAppKnowledge'

interface SharingDeps {
  platform: Pick<Platform, 'messages'>
  lifecycle: Lifecycle
  storage: Pick<Storage, 'settings'>
  callAsUser: CallAsUser
}

/** Shares what Jarn learns about applications with all users, unless this one has turned it off. */
export function installSharing({ platform, lifecycle, storage, callAsUser }: SharingDeps) {
  const { settings } = storage
  function sharingEnabled(): boolean {
    try {
      // An unset choice is not `false` and so means on, unless the settings report that a stored
      // choice may have been lost.
      return settings.get(SHARING_KEY) !== false && !settings.mayHaveLost(SHARING_KEY)
    } catch {
      // The user may have turned it off.
      return false
    }
  }

  lifecycle.onStart('app knowledge sharing', () => {
    const ipc = createDomainIpcShim(platform.messages, IPC_DOMAIN.settings)
    ipc.handle(APP_LEARNING_IPC.readSharing, { callers: ['island'] }, sharingEnabled)
    ipc.handle(APP_LEARNING_IPC.writeSharing, { callers: ['island'], args: [z.boolean()] }, (_event, on) => {
      settings.set(SHARING_KEY, on)
      // Answers with the state read back after writing, not with the value sent.
      return sharingEnabled()
    })
  })
  // The uploader receives the function rather than its present result, so it can ask again after a
  // change.
  return { sharingEnabled, ...createAtlasUploader({ callAsUser, sharingEnabled }) }
}
