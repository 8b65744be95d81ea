/*
 * Keeps the events of an analytics batch as records. The project key lies in the body, so the
 * batch is parsed before the key can be compared, and a wrong key keeps nothing.
 */
import { json, MEGABYTE, open, readJson } from '../../../../service/http/endpoint.ts'
import { Refusal } from '../../../../service/http/refusal.ts'
import { AnalyticsBatch } from '../../../../src/shared/backend/protocol/telemetry.ts'
import type { PracticeService } from '../../practice-service.ts'

export const POST = open<PracticeService>((call, { records, settings }) => {
  const { api_key, batch } = readJson(call, AnalyticsBatch)
  if (api_key !== settings.analyticsKey) throw new Refusal(401, 'unknown_project', 'Unknown project key')
  // `event` and `uuid` become fields of the record; the rest of the event is its body.
  for (const { event, uuid, ...body } of batch)
    records.keep({ kind: 'event', name: event, person: body.properties.distinct_id, uuid, body })
  return json({ status: 1 })
}, 10 * MEGABYTE)
