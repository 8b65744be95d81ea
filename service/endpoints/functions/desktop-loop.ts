/*
 * Lets a model plan the next turn and streams the plan to the application. The request decides the
 * lane, which holds the model choice and the prompt. A warm call uses the same lane, so it caches
 * the prompt that the real call will send.
 */
import { hash } from 'node:crypto'
import type { PlannerStamp } from '../../../src/shared/loop/planner.ts'
import { json, MEGABYTE, readJson, signedIn } from '../../http/endpoint.ts'
import { Refusal } from '../../http/refusal.ts'
import { streamedReply } from '../../http/streamed-reply.ts'
import { openModel } from '../../model/model.ts'
import { modelRequestOf, writeStructured } from '../../model/structured.ts'
import { createLanes } from '../../planner/lanes.ts'
import { PlannerRequest } from '../../planner/request.ts'

const PLANNER_VERSION = '1'

/**
 * Created once and shared by all requests.
 */
const laneOf = createLanes()

/** Plans the next turn of an ask. With "?warm=1" it only puts the prompt into the model server's cache. */
export const POST = signedIn(async (call, service) => {
  const request = readJson(call, PlannerRequest)
  const lane = laneOf(request)
  const model = openModel(call, service, lane.model)
  if (call.url.searchParams.has('warm')) {
    // The short message and the limit of one token replace the lane's own, as they come after the
    // spread.
    await model.send({
      ...modelRequestOf(lane),
      messages: [{ role: 'user', content: 'Ready?' }],
      max_tokens: 1,
    })
    return json({ warm: true })
  }
  if (!request.ask.trim()) throw new Refusal(400, 'no_ask', 'The ask is empty.')

  async function* plan() {
    // Passes the writer's progress on to the reader and keeps its final result for the plan.
    const { value, usage } = yield* writeStructured(model, lane)
    const planner: PlannerStamp = {
      version: PLANNER_VERSION,
      prompt_hash: hash('sha256', lane.system.join()).slice(0, 12),
    }
    return { plan: value, model: model.name, usage, planner }
  }
  return streamedReply(call, plan())
}, 20 * MEGABYTE)
