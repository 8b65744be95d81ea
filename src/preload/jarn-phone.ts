import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import '../shared/ipc/phone.ts'
import type { IpcClient } from './client.ts'

/** The phones that may use Jarn on this computer. A release answers none of these calls. */
export function createJarnPhone({ invokeOp }: IpcClient) {
  const { settings } = IPC_DOMAIN
  return {
    get: () => invokeOp(settings, 'jarn:phone:get'),
    setEnabled: (on: boolean) => invokeOp(settings, 'jarn:phone:setEnabled', on),
    newCode: () => invokeOp(settings, 'jarn:phone:newCode'),
    remove: (id: string) => invokeOp(settings, 'jarn:phone:remove', id),
  }
}
