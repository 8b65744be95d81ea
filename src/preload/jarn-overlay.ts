import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import {
  OVERLAY_PICK_CHANNEL,
  OVERLAY_PICK_HIDE_CHANNEL,
  OVERLAY_PICK_SELECTION_CHANNEL,
  OVERLAY_READY_CHANNEL,
  PICK_DONE_CHANNEL,
  PICK_TOGGLE_CHANNEL,
  type PickOffer,
} from '../shared/ipc/workspaces.ts'
import type { AppKey } from '../shared/workspaces/workspaces.ts'
import type { IpcClient } from './client.ts'

/** What the overlay's page needs to let the user choose windows. */
export function createJarnOverlay({ sendOp, onDomainEvent }: IpcClient) {
  const { overlay } = IPC_DOMAIN
  return {
    onWorkspacePick: (callback: (offer: PickOffer) => void) =>
      onDomainEvent(overlay, OVERLAY_PICK_CHANNEL, callback),
    onWorkspacePickSelection: (callback: (selection: { apps: AppKey[] }) => void) =>
      onDomainEvent(overlay, OVERLAY_PICK_SELECTION_CHANNEL, callback),
    onWorkspacePickHide: (callback: () => void) =>
      onDomainEvent(overlay, OVERLAY_PICK_HIDE_CHANNEL, callback),
    workspacePickToggle: (toggle: { key: AppKey; selected: boolean }) =>
      sendOp(overlay, PICK_TOGGLE_CHANNEL, toggle),
    workspacePickDone: (answer: { apps: AppKey[]; cancelled?: boolean }) =>
      sendOp(overlay, PICK_DONE_CHANNEL, answer),
    /** Call this after subscribing to the events above. */
    overlayReady: () => sendOp(overlay, OVERLAY_READY_CHANNEL),
  }
}
