import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { PrivacyGateSettings } from '../shared/ipc/settings.ts'
import type { IpcClient } from './client.ts'

export function createJarnPrivacy({ invokeOp }: IpcClient) {
  return {
    /** Returns the resulting settings. */
    set: (patch: Partial<PrivacyGateSettings>) => invokeOp(IPC_DOMAIN.settings, 'jarn:privacy:set', patch),
  }
}
