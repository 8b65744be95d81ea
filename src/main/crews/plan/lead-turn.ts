import type {
  CrewLeadTurn,
  WorkerMessage,
  WorkerTurnResponse,
} from '../../../shared/backend/protocol/worker-turn.ts'
import type { WorkerTurn } from '../../tasks/worker/options.ts'
import type { LiveCrew } from '../record/live-crew.ts'

export type LeadTurn = (
  live: LiveCrew,
  messages: readonly WorkerMessage[],
  crew: CrewLeadTurn,
) => Promise<WorkerTurnResponse['content']>

/** Returns the function that takes a model turn of a crew's lead, and counts what it costs. */
export const createLeadTurn =
  (turn: WorkerTurn): LeadTurn =>
  async ({ record: { run }, abort }, messages, crew) => {
    const request = { taskId: run.id, goal: run.goal, messages: structuredClone([...messages]), crew }
    const { content, usage } = await turn(request, abort.signal)
    run.leadCostUsd = (run.leadCostUsd ?? 0) + usage.costUsd
    return content
  }
