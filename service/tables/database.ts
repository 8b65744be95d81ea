import { renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync, type SQLTagStore } from 'node:sqlite'
import { asObject } from '../../src/shared/util/json.ts'
import { ACCOUNT_TABLES } from './accounts.ts'
import { ATLAS_TABLES } from './atlas.ts'
import { OBJECT_TABLES } from './objects.ts'
import { PHONE_TABLES } from './phones.ts'
import { RECORD_TABLES } from './records.ts'
import { USER_DATA_TABLES } from './user-data.ts'

/** With "secure_delete" deleted text is overwritten in the file, too. */
const PRAGMAS =
  'PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; PRAGMA foreign_keys = ON; PRAGMA secure_delete = ON;'
/** Held screenshots until they moved into memory. */
const OLD_TABLES = 'DROP TABLE IF EXISTS frames;'
/** SQLITE_CORRUPT and SQLITE_NOTADB. */
const DAMAGED_CODES: unknown[] = [11, 26]
/** How long after a change the deleted text may stay in the log file. */
const LOG_LIFETIME_MS = 1000

/** Every statement is a tagged template, so a caller's value is always a parameter. */
export type Sql = SQLTagStore

export interface Database {
  sql: Sql
  /** Whether the stored data was damaged, so that the database began anew. */
  isReplaced: boolean
  /** Empties the log file soon. It holds the text of earlier changes, also of what was deleted since. */
  clearLogSoon(): void
  close(): void
}

function open(file: string, moreTables: string): DatabaseSync {
  const database = new DatabaseSync(file, { timeout: 2000 })
  try {
    const check = database.prepare('PRAGMA quick_check(1)').get()
    if (check?.quick_check !== 'ok')
      throw Object.assign(new Error('The database is damaged.'), { errcode: 11 })
    database.exec(
      [
        ...[PRAGMAS, OLD_TABLES, ACCOUNT_TABLES, USER_DATA_TABLES, OBJECT_TABLES, RECORD_TABLES],
        ...[ATLAS_TABLES, PHONE_TABLES, moreTables],
      ].join('\n'),
    )
    return database
  } catch (error) {
    database.close()
    throw error
  }
}

/** The latest damaged file is kept, because a part of it may still be read. */
function moveAside(file: string): void {
  renameSync(file, `${file}.damaged`)
  for (const suffix of ['-wal', '-shm']) rmSync(file + suffix, { force: true })
}

/**
 * Opens the database, and creates the tables that it lacks. Installed copies keep theirs across updates, so a change of an
 * existing table needs a statement of its own.
 */
export function openDatabase(folder: string, moreTables = ''): Database {
  const file = join(folder, 'service.sqlite')
  let isReplaced = false
  let database: DatabaseSync
  try {
    database = open(file, moreTables)
  } catch (error) {
    if (!DAMAGED_CODES.includes(asObject(error)?.errcode)) throw error
    moveAside(file)
    isReplaced = true
    database = open(file, moreTables)
  }
  let timer: NodeJS.Timeout | undefined
  return {
    sql: database.createTagStore(),
    isReplaced,
    clearLogSoon() {
      timer ??= setTimeout(() => {
        timer = undefined
        // The last response can end after the database was closed.
        if (database.isOpen) database.exec('PRAGMA wal_checkpoint(TRUNCATE)')
      }, LOG_LIFETIME_MS).unref()
    },
    close() {
      clearTimeout(timer)
      database.close()
    },
  }
}
