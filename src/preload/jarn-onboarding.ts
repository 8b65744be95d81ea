import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { PermissionPane } from '../shared/ipc/permissions.ts'
import type { IpcClient } from './client.ts'

export function createJarnOnboarding({ invokeOp }: IpcClient) {
  const { permissions } = IPC_DOMAIN
  return {
    permissions: () => invokeOp(permissions, 'jarn:permissions:grants'),
    requestMic: () => invokeOp(permissions, 'jarn:permissions:requestMic'),
    requestScreen: () => invokeOp(permissions, 'jarn:permissions:requestScreen'),
    requestAx: () => invokeOp(permissions, 'jarn:permissions:requestAx'),
    requestInput: () => invokeOp(permissions, 'jarn:permissions:requestInput'),
    openPane: (pane: PermissionPane) => invokeOp(permissions, 'jarn:permissions:openPane', pane),
  }
}
