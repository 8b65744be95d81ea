/*
 * Lets pages list, save, change and apply saved workspaces, with requests and the reconnect event
 * on the same domain. Methods that act on a saved workspace take its id, whereas saving takes a
 * name, and the fullscreen and window calls take a list of apps.
 */
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import { RECONNECT_OFFER_CHANNEL } from '../shared/ipc/workspaces.ts'
import type { AppKey, ReconnectChip, WorkspacePatch } from '../shared/workspaces/workspaces.ts'
import type { IpcClient } from './client.ts'

/** What the character and the island's pages do with saved workspaces. */
export function workspacesMembers({ invokeOp, onDomainEvent }: IpcClient) {
  const { workspaces } = IPC_DOMAIN
  return {
    workspacesList: () => invokeOp(workspaces, 'jarn:workspaces:list'),
    // When apps is left out, undefined is sent in its place, so the choice of apps is then up to
    // the receiver.
    workspacesSave: (name: string, apps?: AppKey[]) =>
      invokeOp(workspaces, 'jarn:workspaces:save', name, apps),
    workspacesPreview: () => invokeOp(workspaces, 'jarn:workspaces:preview'),
    workspacesDelete: (id: string) => invokeOp(workspaces, 'jarn:workspaces:delete', id),
    // The id travels beside the patch as its own argument, not inside it as updateSkill does.
    workspacesUpdate: (id: string, patch: WorkspacePatch) =>
      invokeOp(workspaces, 'jarn:workspaces:update', id, patch),
    workspacesRecapture: (id: string) => invokeOp(workspaces, 'jarn:workspaces:recapture', id),
    workspacesApplyGeometry: (id: string) => invokeOp(workspaces, 'jarn:workspaces:applyGeometry', id),
    // Takes plain strings, not the AppKey values that workspacesSave accepts.
    workspacesLeaveFullscreen: (apps: string[]) =>
      invokeOp(workspaces, 'jarn:workspaces:leaveFullscreen', apps),
    workspacesVisibleWindows: (apps: string[]) =>
      invokeOp(workspaces, 'jarn:workspaces:visibleWindows', apps),
    workspacesFolders: (id: string) => invokeOp(workspaces, 'jarn:workspaces:folders', id),
    workspacesPick: () => invokeOp(workspaces, 'jarn:workspaces:pick'),
    /** Emits when a display with a workspace's windows is reconnected, and null when the offer is withdrawn. */
    onWorkspaceReconnect: (callback: (chip: ReconnectChip | null) => void) =>
      onDomainEvent(workspaces, RECONNECT_OFFER_CHANNEL, callback),
  }
}
