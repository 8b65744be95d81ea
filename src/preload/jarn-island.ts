import { IPC_DOMAIN } from '../shared/ipc.ts'
import type { PermissionPane } from '../shared/ipc-permissions.ts'
import type { IpcClient } from './client.ts'

export function createJarnIsland({ invokeOp, onDomainEvent }: IpcClient) {
  const { island, permissions, ptt } = IPC_DOMAIN
  return {
    getPermissions: () => invokeOp(permissions, 'jarn:permissions:state'),
    recheckPermissions: () => invokeOp(permissions, 'jarn:permissions:recheck'),
    openPermission: (pane: PermissionPane) => invokeOp(permissions, 'jarn:permissions:openPane', pane),
    dismissPermission: () => invokeOp(permissions, 'jarn:permissions:dismissCard'),
    relaunchForPermission: () => invokeOp(permissions, 'jarn:permissions:relaunch'),

    getShortcut: () => invokeOp(ptt, 'jarn:shortcut:get'),

    onNotice: (callback: (line: string) => void) => onDomainEvent(island, 'island:notice', callback),
    /** The lines that waited for this page; to be called once `onNotice` listens. */
    takeNotices: () => invokeOp(island, 'jarn:notices:take'),
  }
}
