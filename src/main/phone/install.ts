import { join } from 'node:path'
import type { Platform } from '../../platform/platform.ts'
import { isDevBuild } from '../config/development-build.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import type { KeyValueStores } from '../storage/key-value-store.ts'
import type { PhoneBackend } from './pair-api.ts'
import { createOpenPhoneChannel } from './phone-channel.ts'
import { createPhoneCompanion, type PhoneCompanion } from './phone-companion.ts'
import type { PhoneEvent } from './phone-event.ts'
import { registerPhoneIpc } from './phone-ipc.ts'

interface PhoneDeps {
  platform: Platform
  lifecycle: Lifecycle
  backend: PhoneBackend
  storage: { openStore: KeyValueStores['open'] }
  /** Acts on an event of a phone that the user let in. */
  onPhone(event: PhoneEvent): Promise<void>
}

/** Lets the user's phones reach this computer. Returns null in a release, where none can. */
export function startPhoneCompanion(deps: PhoneDeps): PhoneCompanion | null {
  const { platform, lifecycle, backend, storage, onPhone } = deps
  const { application, dialogs, messages, os, secrets } = platform
  if (!isDevBuild(platform)) return null
  const companion = createPhoneCompanion({
    backend,
    store: storage.openStore('phone-companion'),
    secrets,
    dialogs,
    os,
    logPath: join(application.paths.userData, 'phone-activity.log'),
    openChannel: createOpenPhoneChannel(backend),
    onPhone,
  })
  lifecycle.onStart('phone', () => {
    registerPhoneIpc(messages, companion)
    void companion.connect()
  })
  lifecycle.onAccountChange('phone', companion.accountChanged)
  lifecycle.onCleanUp('before-quit', 'phone-companion', companion.stop)
  return companion
}
