import { IPC_DOMAIN } from '../shared/ipc.ts'
import type { PickOffer } from '../shared/ipc-workspaces.ts'
import type { AppKey } from '../shared/workspaces.ts'
import type { IpcClient } from './client.ts'

/** What the overlay's page needs to let the user choose windows. */
export function createJarnOverlay({ sendOp, onDomainEvent }: IpcClient) {
  const { overlay } = IPC_DOMAIN
  return {
    onWorkspacePick: (callback: (offer: PickOffer) => void) =>
      onDomainEvent(overlay, 'overlay:pick', callback),
    onWorkspacePickSelection: (callback: (selection: { apps: AppKey[] }) => void) =>
      onDomainEvent(overlay, 'overlay:pickSelection', callback),
    onWorkspacePickHide: (callback: () => void) => onDomainEvent(overlay, 'overlay:pickHide', callback),
    workspacePickToggle: (toggle: { key: AppKey; selected: boolean }) =>
      sendOp(overlay, 'jarn:overlay:pickToggle', toggle),
    workspacePickDone: (answer: { apps: AppKey[]; cancelled?: boolean }) =>
      sendOp(overlay, 'jarn:overlay:pickDone', answer),
    /** To be called once the page listens to the events above. */
    overlayReady: () => sendOp(overlay, 'jarn:overlay:ready'),
  }
}
