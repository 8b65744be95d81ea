import { WorkerTurnRequest } from '../../../src/shared/backend/protocol/worker-turn.ts'
import { MEGABYTE, readJson, signedIn } from '../../http/endpoint.ts'
import { takeWorkerTurn } from '../../worker/turn.ts'

/** One model turn of a background worker. */
export const POST = signedIn(
  (call, service) => takeWorkerTurn(readJson(call, WorkerTurnRequest), call, service),
  20 * MEGABYTE,
)
