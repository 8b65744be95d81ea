import type { InstallIdentity } from '../../../../shared/ipc/memory.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import type { MemoryBridge } from './bridge-backing.ts'

export function createInstallIdentity(bridge: MemoryBridge | undefined) {
  let identity: InstallIdentity | undefined
  let request: Promise<InstallIdentity | null> | undefined

  return {
    /** Empty until the identity has loaded. */
    deviceId: () => identity?.deviceId ?? '',

    /** Resolves to null without a bridge, and when the request fails; the next call then tries again. */
    async loadInstallIdentity(): Promise<InstallIdentity | null> {
      request ??= bridge?.installIdentity().then(
        ({ deviceId, homeDir }) => {
          identity = { deviceId, homeDir: trimEndChars(homeDir, '/') }
          return identity
        },
        () => {
          request = undefined
          return null
        },
      )
      return request ?? null
    },
  }
}
