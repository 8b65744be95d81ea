import { join } from 'node:path'
import type { SQLInputValue } from 'node:sqlite'
import { Refusal } from '../../../program/commands/command.ts'
import { readDatabase } from '../read-database.ts'

export type Query = (sql: string, ...values: SQLInputValue[]) => Record<string, unknown>[]

/** Runs the work on the messages of this Mac. Throws a `Refusal` when the system doesn't let Jarn read them. */
export async function withMessages<Result>(home: string, work: (query: Query) => Result): Promise<Result> {
  const refusal = new Refusal('access_off', { detail: 'full_disk_access' })
  return readDatabase(join(home, 'Library/Messages/chat.db'), refusal, (database) =>
    work((sql, ...values) => database.prepare(sql).all(...values)),
  )
}
