import { join } from 'node:path'
import type { DatabaseSync, SQLInputValue } from 'node:sqlite'
import { Refusal } from '../../../program/commands/command.ts'

const BUSY_MS = 3000

export type Query = (sql: string, ...values: SQLInputValue[]) => Record<string, unknown>[]

/** Runs the work on the messages of this Mac. Throws a `Refusal` when the system doesn't let Jarn read them. */
export async function withMessages<Result>(home: string, work: (query: Query) => Result): Promise<Result> {
  // It prints a warning when it is loaded, and the script of a program file can import nothing later.
  const { DatabaseSync } = process.getBuiltinModule('node:sqlite')
  let database: DatabaseSync
  try {
    database = new DatabaseSync(join(home, 'Library/Messages/chat.db'), { readOnly: true, timeout: BUSY_MS })
  } catch {
    throw new Refusal('access_off', { detail: 'full_disk_access' })
  }
  try {
    return work((sql, ...values) => database.prepare(sql).all(...values))
  } finally {
    database.close()
  }
}
