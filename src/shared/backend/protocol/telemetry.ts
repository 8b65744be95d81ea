/*
 * Defines what leaves the application as telemetry: batches of analytics events, batches of log
 * records, and a diagnostic report with its reply or refusal. Logs nest from resource to scope to
 * record, and one attribute shape serves both the resource and its records. Events and report
 * entries are loose objects that keep extra fields; the log shapes are strict in what they pass on
 * and drop unknown keys.
 */
import { z } from 'zod'
import { text } from './common.ts'

/** "/batch/", with the project key in its body and no other key. */
export const AnalyticsBatch = z.object({
  api_key: text,
  batch: z.array(
    z.looseObject({
      event: text,
      uuid: text,
      timestamp: z.iso.datetime(),
      properties: z.looseObject({ distinct_id: text }),
    }),
  ),
})
/**
 * A `timestamp` must be in UTC and end in "Z"; one with an offset such as "+02:00" fails, and with
 * it the whole batch.
 */
export type AnalyticsBatch = z.input<typeof AnalyticsBatch>

/** Events with the same `uuid` are counted once. */
export type AnalyticsEvent = AnalyticsBatch['batch'][number]

/**
 * Values are strings only, so a number has to be converted first: 3 goes as `{ stringValue: '3'
 * }`.
 */
const logAttribute = z.object({ key: text, value: z.object({ stringValue: z.string() }) })
export type LogAttribute = z.input<typeof logAttribute>
/**
 * Times are text because nanoseconds since 1970 are around 10^18, above the 2^53 up to which a
 * JavaScript number is exact.
 */
const logRecord = z.object({
  timeUnixNano: text,
  observedTimeUnixNano: text,
  severityNumber: z.number(),
  severityText: text,
  body: z.object({ stringValue: z.string() }),
  attributes: z.array(logAttribute),
})
export type LogRecord = z.input<typeof logRecord>

/** "/i/v1/logs", with the project key as the bearer. */
export const LogBatch = z.object({
  resourceLogs: z.array(
    z.object({
      resource: z.object({ attributes: z.array(logAttribute) }),
      scopeLogs: z.array(z.object({ scope: z.object({ name: text }), logRecords: z.array(logRecord) })),
    }),
  ),
})
export type LogBatch = z.input<typeof LogBatch>

/** "/functions/v1/desktop-problem-report" */
export const ProblemReport = z.object({
  kind: z.literal('jarn-diag-bundle'),
  version: z.union([z.number(), text]),
  generatedAt: text,
  windowMinutes: z.number(),
  tier: z.union([z.literal(0), z.literal(1)]),
  app: z.object({
    version: z.string(),
    build: z.string(),
    os: z.string().optional(),
    displays: z.number().optional(),
    hasNotch: z.boolean().optional(),
  }),
  summary: z.unknown(),
  note: text.optional(),
  userSaidInstead: text.optional(),
  events: z.array(
    z.looseObject({
      e: text.refine((kind) => !['ask.outcome', 'ia.end', 'run.ledger'].includes(kind), 'event_kind'),
    }),
  ),
  authUserId: text.optional(),
  distinctId: text.optional(),
  deviceId: text.optional(),
})
/**
 * The type admits any string as an event's `e`, but the parse refuses the whole report when one of
 * them is of an excluded kind.
 */
export type ProblemReport = z.input<typeof ProblemReport>
export type AppFacts = ProblemReport['app']
export interface ReportReply {
  id: string
  expiresAt: string
}
/** With status 400, for a report that the service cannot read. */
export interface ReportRefusal {
  reason: string
  at: string
}
