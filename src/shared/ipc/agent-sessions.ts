import type { AgentSession } from '../coding/live-work.ts'
import './ipc.ts'

declare module './ipc.ts' {
  interface BackgroundOps {
    /** Scans anew. The newest session comes first. */
    'jarn:getAgentSessions': () => AgentSession[]
  }
  interface BackgroundEvents {
    /** The whole list, after every change. */
    'jarn:agentSessions': (sessions: AgentSession[]) => void
  }
}
