import { json, MEGABYTE, readJson, withKey } from '../../../../service/http/endpoint.ts'
import { Refusal } from '../../../../service/http/refusal.ts'
import { GuideRequest } from '../../../../src/shared/backend/protocol/asks.ts'

/** Tours of what is on screen. Without a model there is nothing to point out. */
export const POST = withKey((call) => {
  const { mode } = readJson(call, GuideRequest)
  if (mode !== 'tour') throw new Refusal(400, 'unknown_mode', `The guide has no mode "${mode}".`)
  return json({ success: true, beats: [] })
}, 20 * MEGABYTE)
