import type { AgentSession } from '../../../shared/coding/live-work.ts'

export type SeenStates = ReadonlyMap<string, AgentSession['state']>

/**
 * The sessions that newly need the user, and the states to compare the next list with. `current` is the list with
 * each session that only pauses between two steps as a working one.
 */
export function sessionAttentionTransitions(previous: SeenStates, sessions: readonly AgentSession[]) {
  const next = new Map<string, AgentSession['state']>()
  const ids = sessions.flatMap(({ sessionId, state, turnEnded, turnPrompt, hostedByJarn }) => {
    const before = previous.get(sessionId)
    // Between two steps the agent can look done. The real end of the turn is still to come.
    const pauses = state === 'done' && before === 'working' && !turnEnded
    next.set(sessionId, pauses ? 'working' : state)
    if (state === before || pauses) return []
    // One that already waits when it is first seen has told the user in their own terminal.
    const asks = state === 'awaiting_input' && (before !== undefined || hostedByJarn)
    const ends = state === 'done' && before === 'working' && turnPrompt !== 'agent'
    return asks || ends ? [sessionId] : []
  })
  const current = sessions.map((session) => ({ ...session, state: next.get(session.sessionId)! }))
  return { ids, next, current }
}
