import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

export function createJarnBrowserPage({ invokeOp }: IpcClient) {
  return {
    state: () => invokeOp(IPC_DOMAIN.permissions, 'jarn:browserPage:state'),
    enable: (app?: string) => invokeOp(IPC_DOMAIN.permissions, 'jarn:browserPage:enable', app),
    setEnabled: (on: boolean) => invokeOp(IPC_DOMAIN.permissions, 'jarn:browserPage:setEnabled', on),
  }
}
