import type { AgentSession } from '../../../shared/coding/live-work.ts'
import { questionOf } from './facts.ts'

export const ATTENTION_GAP_MS = 30_000

interface Seen {
  state: AgentSession['state']
  /** The question that was announced last. */
  announced: string
}

/** Finds the sessions, other than delegated ones, that newly wait for the user. The first list announces nothing. */
export class AttentionScan {
  #seen: Map<string, Seen> | null = null
  #announcedAt = Number.NEGATIVE_INFINITY

  /** Returns at most one session. */
  next(
    sessions: readonly AgentSession[],
    trackedIds: readonly string[],
    now = Date.now(),
  ): AgentSession | undefined {
    const previous = this.#seen
    const found =
      previous && now - this.#announcedAt >= ATTENTION_GAP_MS
        ? sessions.find((session) => {
            const before = previous.get(session.sessionId)
            const known = before?.state === 'awaiting_input' && before.announced === questionOf(session)
            return session.state === 'awaiting_input' && !known && !trackedIds.includes(session.sessionId)
          })
        : undefined
    if (found) this.#announcedAt = now
    this.#seen = new Map(
      sessions.map((session) => {
        const { sessionId, state } = session
        // What waits on the first list is known to the user.
        const isTold = session === found || !previous
        const announced = isTold ? questionOf(session) : (previous?.get(sessionId)?.announced ?? '')
        return [sessionId, { state, announced }]
      }),
    )
    return found
  }
}
