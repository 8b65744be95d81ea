import type { LiveDevServer, RunningTool } from '../shared/coding/live-work.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

/** The dev servers and tools that run on this computer, and what coding agents have changed. */
export function codingWorkMembers({ invokeOp, onDomainEvent }: IpcClient) {
  const { background } = IPC_DOMAIN
  return {
    getDevServers: () => invokeOp(background, 'jarn:devServers:list'),
    openDevServer: (url: string) => invokeOp(background, 'jarn:devServers:open', url),
    getProjectChanges: (sessionId: string) => invokeOp(background, 'jarn:projectChanges:get', sessionId),
    onDevServers: (callback: (servers: LiveDevServer[]) => void) =>
      onDomainEvent(background, 'jarn:devServers', callback),
    onDevServerReady: (callback: (server: { url: string; port: number }) => void) =>
      onDomainEvent(background, 'jarn:devServerReady', callback),
    onRunningTools: (callback: (tools: RunningTool[]) => void) =>
      onDomainEvent(background, 'running-tools:update', callback),
  }
}
