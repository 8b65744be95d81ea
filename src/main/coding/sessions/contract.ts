import type { AgentSession } from '../../../shared/coding/live-work.ts'

/** The coding agents that run on this machine. */
export interface AgentSessions {
  /** Scans now, or joins the scan that runs. Newest first; it never rejects. */
  getAgentSessions(): Promise<AgentSession[]>
  /** The list of the last scan. */
  liveAgentSessions(): readonly AgentSession[]
  /** Calls back with each changed list, and with the ids of the sessions that newly need the user. */
  onAgentSessions(listener: (sessions: AgentSession[], attentionIds: readonly string[]) => void): () => void
  /** Calls back with each text that is read from a transcript, which is untrusted. */
  onTranscriptText(listener: (text: string, file: string) => void): () => void
}
