/*
 * Opens an account's SQLite file, creates its tables when needed, and replaces the file when
 * SQLite reports it as damaged. The fact store and the trajectories share the resulting connection
 * and group their writes through the transaction helper here.
 */
import { createHash } from 'node:crypto'
import { closeSync, mkdirSync, openSync, readdirSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { asObject } from '../../../shared/util/json.ts'
import { moveAside, removeQuietly } from '../../storage/atomic-files.ts'

/** SQLITE_CORRUPT and SQLITE_NOTADB. */
const DAMAGED_CODES: unknown[] = [11, 26]
/** Splits text as `wordsOf` does. */
const TOKENIZER = `tokenize = 'unicode61 remove_diacritics 0'`

/**
 * Runs at every open, so each statement must be repeatable. The partial unique index allows one
 * unretired row per source and id, beside any number of retired ones. Rows are inserted by
 * position, so a column change must also reach those INSERT statements.
 */
const SCHEMA = `
  PRAGMA journal_mode = WAL;
  PRAGMA synchronous = NORMAL;
  PRAGMA secure_delete = ON;
  CREATE TABLE IF NOT EXISTS facts (
    row INTEGER PRIMARY KEY, id TEXT NOT NULL, kind TEXT NOT NULL, attrs TEXT NOT NULL, source TEXT NOT NULL,
    observed_at INTEGER NOT NULL, valid_until INTEGER NOT NULL, confidence TEXT NOT NULL, tier TEXT NOT NULL,
    retired_reason TEXT, retired_at INTEGER
  );
  CREATE UNIQUE INDEX IF NOT EXISTS facts_by_source ON facts (source, id) WHERE retired_at IS NULL;
  CREATE INDEX IF NOT EXISTS facts_by_id ON facts (id) WHERE retired_at IS NULL;
  CREATE VIRTUAL TABLE IF NOT EXISTS facts_fts USING fts5 (id UNINDEXED, kind UNINDEXED, text, ${TOKENIZER});
  CREATE TABLE IF NOT EXISTS trajectories (
    id TEXT PRIMARY KEY, ask TEXT NOT NULL, app TEXT NOT NULL, steps TEXT NOT NULL, summary TEXT NOT NULL,
    verified_count INTEGER NOT NULL, failed_count INTEGER NOT NULL,
    created_at INTEGER NOT NULL, last_used_at INTEGER NOT NULL
  );
  CREATE VIRTUAL TABLE IF NOT EXISTS trajectories_fts USING fts5 (id UNINDEXED, ask, app, text, ${TOKENIZER});
  PRAGMA user_version = 1;
`

/** The account id is hashed, so that it cannot change the path. */
export const databasePath = (dir: string, account: string): string =>
  join(dir, `world-${createHash('sha256').update(account).digest('hex').slice(0, 24)}.sqlite`)

function open(path: string): DatabaseSync {
  // SQLite gives its log files the mode of the database file.
  closeSync(openSync(path, 'a', 0o600))
  const db = new DatabaseSync(path)
  try {
    db.exec(SCHEMA)
    return db
  } catch (error) {
    // SQLite reads the file at the first statement, so damage tends to show here, and the handle
    // must be closed before the file is moved.
    db.close()
    throw error
  }
}

/** A damaged file is moved aside and replaced by an empty database. */
export function openDatabase(path: string): DatabaseSync {
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
  try {
    return open(path)
  } catch (error) {
    // A busy database has code 5, for example, so it is rethrown and its file stays in place.
    if (!DAMAGED_CODES.includes(asObject(error)?.errcode)) throw error
    moveAside(path)
    // Logs left under the old name belong to the moved file and must not meet the new database.
    for (const suffix of ['-wal', '-shm']) removeQuietly(path + suffix)
    return open(path)
  }
}

export function removeDamagedCopies(path: string): void {
  for (const name of readdirSync(dirname(path)))
    if (name.startsWith(`${basename(path)}.invalid-`)) removeQuietly(join(dirname(path), name))
}

/**
 * The work must be synchronous, as a promise would be committed before it settles, and must not
 * call this again, as SQLite refuses a nested BEGIN.
 */
export function inTransaction<Result>(db: DatabaseSync, work: () => Result): Result {
  db.exec('BEGIN')
  try {
    const result = work()
    db.exec('COMMIT')
    return result
  } catch (error) {
    // SQLite has already rolled back after some errors, such as a full disk.
    if (db.isTransaction) db.exec('ROLLBACK')
    throw error
  }
}
