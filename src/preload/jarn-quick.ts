import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import { QUICK_IPC, type QuickFetchRequest } from '../shared/ipc/web-reads.ts'
import type { IpcClient } from './client.ts'

/** Reads from the public web, which pages cannot reach themselves. */
export function createJarnQuick({ invokeOp }: IpcClient) {
  const { connectors } = IPC_DOMAIN
  return {
    fetchJson: (request: QuickFetchRequest) => invokeOp(connectors, QUICK_IPC.fetchJson, request),
  }
}
