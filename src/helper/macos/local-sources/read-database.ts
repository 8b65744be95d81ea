import type { DatabaseSync } from 'node:sqlite'
import type { Refusal } from '../../program/commands/command.ts'

const BUSY_MS = 3000

/** Runs the work on a database that another app may be using. Throws the refusal when the system doesn't let Jarn open it. */
export function readDatabase<Result>(
  path: string,
  refusal: Refusal,
  work: (database: DatabaseSync) => Result,
): Result {
  // It prints a warning when it is loaded, and the script of a program file can import nothing later.
  const { DatabaseSync } = process.getBuiltinModule('node:sqlite')
  let database: DatabaseSync
  try {
    database = new DatabaseSync(path, { readOnly: true, timeout: BUSY_MS })
  } catch {
    throw refusal
  }
  try {
    return work(database)
  } finally {
    database.close()
  }
}
