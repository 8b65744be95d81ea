/*
 * Keeps a problem report as a record and answers with its new id and the moment it expires. A body
 * that does not fit the schema is answered with 400 and nothing is kept.
 */
import { randomUUID } from 'node:crypto'
import {
  ProblemReport,
  type ReportRefusal,
  type ReportReply,
} from '../../../src/shared/backend/protocol/telemetry.ts'
import { json, MEGABYTE, parseBody, withKey } from '../../http/endpoint.ts'
import { REPORT_LIFETIME_MS } from '../../records/records.ts'

export const POST = withKey((call, { records }) => {
  // The loose schema lets unknown fields through, so they are kept in the body too.
  const { data: report, error } = ProblemReport.loose().safeParse(parseBody(call))
  if (!report) {
    // A failed parse has at least one issue. Only the first is told, its path joined like "a.0.b".
    const { message, path } = error.issues[0]!
    return json({ reason: message, at: path.join('.') } satisfies ReportRefusal, 400)
  }
  const id = randomUUID()
  // A session outranks the ids in the report, and the device is the last resort.
  const person = call.session?.user.id ?? report.distinctId ?? report.deviceId
  records.keep({ kind: 'report', name: report.note ?? 'problem report', person, uuid: id, body: report })
  return json({
    id,
    expiresAt: new Date(Date.now() + REPORT_LIFETIME_MS).toISOString(),
  } satisfies ReportReply)
}, 8 * MEGABYTE)
