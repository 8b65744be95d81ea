import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { PermissionPane } from '../shared/ipc/permissions.ts'
import type { IslandMode, IslandState, NotchInsets } from '../shared/ipc/surfaces.ts'
import type { IpcClient } from './client.ts'

export function createJarnIsland({ invokeOp, sendOp, onDomainEvent }: IpcClient) {
  const { island, permissions, ptt } = IPC_DOMAIN
  return {
    onUpdate: (callback: (change: Partial<IslandState>) => void) =>
      onDomainEvent(island, 'island:update', callback),
    onShown: (callback: (gesture: boolean) => void) => onDomainEvent(island, 'island:shown', callback),
    onLeaving: (callback: (leaving: boolean) => void) => onDomainEvent(island, 'island:leaving', callback),
    onSafeArea: (callback: (safeArea: NotchInsets) => void) =>
      onDomainEvent(island, 'island:safeArea', callback),
    /** To be called once the page listens to the events above: they then tell how things stand. */
    listening: () => sendOp(island, 'jarn:island:listening'),
    /** Asks for a window of this height; gives the height that the page gets. */
    setMode: (mode: IslandMode, height?: number) => invokeOp(island, 'jarn:island:setMode', mode, height),
    /** Clicks reach the island only while the pointer is over it. */
    pointerOver: (over: boolean) => sendOp(island, 'jarn:island:pointerOver', over),
    /** Gives the keyboard back to where the user had it. */
    releaseKeyboard: () => sendOp(island, 'jarn:island:releaseKeyboard'),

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
