import type { Sql } from '../tables/database.ts'

export type RecordKind = 'event' | 'log' | 'error' | 'report' | 'service request' | 'backend event'
export interface ServiceRecord {
  at: string
  kind: RecordKind
  name: string
  person: string
  body: Record<string, unknown>
}

interface NewRecord {
  kind: RecordKind
  name: string
  /** The account or device that it belongs to, if any. */
  person?: string
  /** Records with the same id are stored once. */
  uuid?: string
  body: unknown
}

export interface RecordSearch {
  kind?: string
  /** A case-insensitive substring of the name. */
  name?: string
}

export const REPORT_LIFETIME_MS = 30 * 24 * 3600_000

/** What the application reports: analytics events, log lines, errors, problem reports, lifecycle events. */
export function createRecords(sql: Sql) {
  function deleteOldReports(): void {
    const oldest = new Date(Date.now() - REPORT_LIFETIME_MS).toISOString()
    sql.run`DELETE FROM records WHERE kind = 'report' AND at < ${oldest}`
  }
  deleteOldReports()

  return {
    keep({ kind, name, person = '', uuid, body }: NewRecord) {
      deleteOldReports()
      sql.run`INSERT INTO records (at, kind, name, person, uuid, body) VALUES (${new Date().toISOString()}, ${kind},
        ${name}, ${person}, ${uuid ?? null}, ${JSON.stringify(body)}) ON CONFLICT (uuid) DO NOTHING`
    },

    /** Newest first. */
    find({ kind = '', name = '' }: RecordSearch): ServiceRecord[] {
      const rows = sql.all`SELECT at, kind, name, person, body FROM records
        WHERE ${kind} IN ('', kind) AND instr(lower(name), lower(${name})) > 0 ORDER BY id DESC LIMIT 500`
      return rows.map((row) => ({ ...row, body: JSON.parse(String(row.body)) }) as ServiceRecord)
    },
  }
}

export type Records = ReturnType<typeof createRecords>
