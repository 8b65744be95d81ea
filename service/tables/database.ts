import { join } from 'node:path'
import { DatabaseSync, type SQLTagStore } from 'node:sqlite'
import { ACCOUNT_TABLES } from './accounts.ts'
import { ATLAS_TABLES } from './atlas.ts'
import { FRAME_TABLES } from './frames.ts'
import { OBJECT_TABLES } from './objects.ts'
import { PHONE_TABLES } from './phones.ts'
import { RECORD_TABLES } from './records.ts'
import { USER_DATA_TABLES } from './user-data.ts'

const PRAGMAS = 'PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; PRAGMA foreign_keys = ON;'

/** Every statement is a tagged template, so a caller's value is always a parameter. */
export type Sql = SQLTagStore

/**
 * Opens the database, and creates the tables that it lacks. Installed copies keep theirs across updates, so a change of an
 * existing table needs a statement of its own.
 */
export function openDatabase(folder: string, moreTables = ''): { sql: Sql; close(): void } {
  const database = new DatabaseSync(join(folder, 'service.sqlite'), { timeout: 2000 })
  database.exec(
    [
      PRAGMAS,
      ACCOUNT_TABLES,
      USER_DATA_TABLES,
      FRAME_TABLES,
      OBJECT_TABLES,
      RECORD_TABLES,
      ATLAS_TABLES,
      PHONE_TABLES,
      moreTables,
    ].join('\n'),
  )
  return { sql: database.createTagStore(), close: () => database.close() }
}
