/*
 * Keeps log lines as records after checking the key, which arrives here as a bearer token, so the
 * check comes before the body is parsed. The nested resource and scope groups are flattened; only
 * the log records inside count.
 */
import { json, MEGABYTE, open, readJson } from '../../../../service/http/endpoint.ts'
import { Refusal } from '../../../../service/http/refusal.ts'
import { LogBatch } from '../../../../src/shared/backend/protocol/telemetry.ts'
import type { PracticeService } from '../../practice-service.ts'

export const POST = open<PracticeService>((call, { records, settings }) => {
  if (call.headers.authorization !== `Bearer ${settings.analyticsKey}`)
    throw new Refusal(401, 'unknown_project', 'Unknown project key')
  for (const { scopeLogs } of readJson(call, LogBatch).resourceLogs)
    for (const { body, severityText, attributes } of scopeLogs.flatMap(({ logRecords }) => logRecords)) {
      // If a key repeats, its last value wins.
      const facts = Object.fromEntries(attributes.map(({ key, value }) => [key, value.stringValue]))
      // The facts are spread last, so an attribute called `severity` would replace the line's own.
      records.keep({
        kind: 'log',
        name: body.stringValue,
        person: facts.posthogDistinctId,
        body: { severity: severityText, ...facts },
      })
    }
  return json({})
}, 10 * MEGABYTE)
