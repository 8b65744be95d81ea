import { AnalyticsBatch } from '../../../../src/shared/backend/protocol.ts'
import { json, MEGABYTE, open, readJson } from '../../endpoint.ts'
import { Refusal } from '../../refusal.ts'

export const POST = open((call, { records, settings }) => {
  const { api_key, batch } = readJson(call, AnalyticsBatch)
  if (api_key !== settings.analyticsKey) throw new Refusal(401, 'unknown_project', 'Unknown project key')
  for (const { event, uuid, ...body } of batch)
    records.keep({ kind: 'event', name: event, person: body.properties.distinct_id, uuid, body })
  return json({ status: 1 })
}, 10 * MEGABYTE)
