/*
 * Passes a judging request on to the verdict provider and returns its verdict. If none is set, the
 * 503 carries a code shared with the application. A caller who leaves cancels the relay through
 * the signal.
 */
import { JUDGE_EDGE_UNCONFIGURED, JudgeEdgeBody } from '../../../src/shared/backend/protocol/judge.ts'
import { json, readJson, signedIn } from '../../http/endpoint.ts'
import { Refusal } from '../../http/refusal.ts'
import { relayToJudge } from '../../judge/relay.ts'

/** Without a verdict provider the application judges by its own rules. */
export const POST = signedIn(async (call, { settings: { judge, log } }) => {
  if (!judge) throw new Refusal(503, JUDGE_EDGE_UNCONFIGURED, 'No verdict provider is set.')
  return json(await relayToJudge(readJson(call, JudgeEdgeBody).request, judge, log, call.signal))
})
