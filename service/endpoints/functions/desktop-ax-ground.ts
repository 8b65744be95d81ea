import { type GroundReply, GroundRequest } from '../../../src/shared/backend/protocol/asks.ts'
import { numberOr } from '../../../src/shared/util/json.ts'
import { json, readJson, withKey } from '../../http/endpoint.ts'

/** Finds the candidate that the ask names by its label; the longest label wins. */
export const POST = withKey((call) => {
  const { ask, candidates } = readJson(call, GroundRequest)
  const named = candidates.filter(({ label }) => label && ask.toLowerCase().includes(label.toLowerCase()))
  const [best] = named.sort((a, b) => b.label.length - a.label.length)
  return json({ index: numberOr(best?.index, null) } satisfies GroundReply)
})
