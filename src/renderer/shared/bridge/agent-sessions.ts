import type { AgentSession } from '../../../shared/coding/live-work.ts'
import { withoutWaiting } from './without-waiting.ts'

interface SessionsBridge {
  getAgentSessions(): Promise<AgentSession[]>
  onAgentSessions(callback: (sessions: AgentSession[]) => void): () => void
}

/**
 * Calls back with the coding agents' sessions as they are now, and after every change. The main process sends only
 * changes, and the first list can be older than the page.
 */
export function followSessions(
  { getAgentSessions, onAgentSessions }: SessionsBridge,
  callback: (sessions: AgentSession[]) => void,
): () => void {
  let isOutdated = false
  const stop = onAgentSessions((sessions) => {
    isOutdated = true
    callback(sessions)
  })
  withoutWaiting(async () => {
    const sessions = await getAgentSessions()
    if (!isOutdated) callback(sessions)
  })
  return () => {
    isOutdated = true
    stop()
  }
}
