import type { AgentSession } from '../../../shared/coding/live-work.ts'
import { createPoll } from '../../lifecycle/poll.ts'

const LOOK_MS = 5000

interface LateSummonsDeps {
  /** The list of the last scan. */
  sessions(): readonly AgentSession[]
  isInTerminal(): Promise<boolean>
  summon(sessions: readonly AgentSession[]): void
}

/** Calls the user to questions that an agent asked while they were in a terminal, once they have left it unanswered. */
export function createLateSummons({ sessions, isInTerminal, summon }: LateSummonsDeps) {
  const held = new Set<string>()
  const poll = createPoll(LOOK_MS, () => void look())

  async function look(): Promise<void> {
    const isLeft = !(await isInTerminal())
    const asking = sessions().filter(
      ({ sessionId, state }) => held.has(sessionId) && state === 'awaiting_input',
    )
    if (asking.length > 0 && !isLeft) return
    held.clear()
    poll.stop()
    if (asking.length > 0) summon(asking)
  }

  return {
    hold(asked: readonly AgentSession[]): void {
      for (const { sessionId, state } of asked) if (state === 'awaiting_input') held.add(sessionId)
      if (held.size > 0 && !poll.running) poll.start()
    },
    stop: poll.stop,
  }
}
