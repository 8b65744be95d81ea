import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { UpdaterState } from '../shared/ipc/updates.ts'
import type { IpcClient } from './client.ts'

export function createJarnUpdate({ invokeOp, onDomainEvent }: IpcClient) {
  const { settings } = IPC_DOMAIN
  return {
    /** Emits the state once the page has loaded, and on every change. */
    onState: (callback: (state: UpdaterState) => void) =>
      onDomainEvent(settings, 'jarn:update:state', callback),
    accept: () => invokeOp(settings, 'jarn:update:accept'),
    dismiss: () => invokeOp(settings, 'jarn:update:dismiss'),
  }
}
