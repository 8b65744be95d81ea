/*
 * Serves worker sessions in one of two ways. With `cloudAgents` off, the call passes unchanged to
 * the real endpoint; with it on, `agentSessions` handles the request and runs worker turns through
 * the callback given to it.
 */
import { POST as real } from '../../../../service/endpoints/functions/desktop-worker-session.ts'
import { type Endpoint, json, MEGABYTE, readJson } from '../../../../service/http/endpoint.ts'
import { takeWorkerTurn } from '../../../../service/worker/turn.ts'
import { WorkerSessionRequest } from '../../../../src/shared/backend/protocol/worker-session.ts'
import { WorkerTurnRequest } from '../../../../src/shared/backend/protocol/worker-turn.ts'
import type { PracticeService } from '../../practice-service.ts'

export const POST: Endpoint<PracticeService> = {
  access: 'user',
  maxBytes: 20 * MEGABYTE,
  async answer(call, service) {
    if (!service.settings.cloudAgents) return real.answer(call, service)
    // Turns run with the outer call and service. `takeWorkerTurn` replies with a serialised body,
    // so it is parsed back into an object for `agentSessions`.
    const reply = await service.agentSessions(readJson(call, WorkerSessionRequest), async (turn) => {
      const { body } = await takeWorkerTurn(WorkerTurnRequest.parse(turn), call, service)
      return JSON.parse(String(body))
    })
    return json(reply)
  },
}
