/*
 * Sends the chosen model tier to the settings domain as a plain string, unchecked here.
 */
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

export function createJarnModelTier({ invokeOp }: IpcClient) {
  return {
    set: (tier: string) => invokeOp(IPC_DOMAIN.settings, 'jarn:modelTier:set', tier),
  }
}
