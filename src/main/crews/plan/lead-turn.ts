import type {
  CrewLeadTurn,
  WorkerMessage,
  WorkerTurnResponse,
} from '../../../shared/backend/protocol/worker-turn.ts'
import type { WorkerTurn } from '../../tasks/worker/options.ts'
import { withRetries } from '../../tasks/worker/turns/retries.ts'
import type { LiveCrew } from '../record/live-crew.ts'

export type LeadTurn = (
  live: LiveCrew,
  messages: readonly WorkerMessage[],
  crew: CrewLeadTurn,
) => Promise<WorkerTurnResponse['content']>

/**
 * Returns the function that takes a model turn of a crew's lead, and counts what it costs. The answer is worth waiting for
 * the service; without a plan, one task begins at once.
 */
export const createLeadTurn =
  (turn: WorkerTurn): LeadTurn =>
  async ({ record: { run }, abort: { signal } }, messages, crew) => {
    const request = { taskId: run.id, goal: run.goal, messages: structuredClone([...messages]), crew }
    const attempt = () => turn(request, signal)
    const { content, usage } =
      crew.role === 'lead_plan'
        ? await attempt()
        : await withRetries(attempt, { signal, turn: 1, onWait() {}, beforeRetry: async () => {} })
    run.leadCostUsd = (run.leadCostUsd ?? 0) + usage.costUsd
    return content
  }
