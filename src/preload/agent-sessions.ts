import type { AgentSession } from '../shared/coding/live-work.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

/** The coding agents that run in the user's terminals. */
export function agentSessionMembers({ invokeOp, onDomainEvent }: IpcClient) {
  const { background } = IPC_DOMAIN
  return {
    getAgentSessions: () => invokeOp(background, 'jarn:getAgentSessions'),
    /** The callback gets the whole list after every change. */
    onAgentSessions: (callback: (sessions: AgentSession[]) => void) =>
      onDomainEvent(background, 'jarn:agentSessions', callback),
  }
}
