import type { Sql } from '../tables/database.ts'

export type RecordKind = 'event' | 'log' | 'error' | 'report' | 'backend event'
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
  /** Whom it is filed under: an account, a device, or nobody. */
  person?: string
  /** A record that came before under the same id is the same record. */
  uuid?: string
  body: unknown
}

export interface RecordSearch {
  kind?: string
  /** A part of the name, in any case. */
  name?: string
}

/** What the application reports: analytics events, log lines, errors, problem reports, lifecycle events. */
export function createRecords(sql: Sql) {
  return {
    keep({ kind, name, person = '', uuid, body }: NewRecord) {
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
