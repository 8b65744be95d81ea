/*
 * Opens the service's SQLite file, brings its tables into being and hands out a store for
 * tagged-template statements. Whoever opens the database must also close it, and send no statement
 * after that.
 */
import { join } from 'node:path'
import { DatabaseSync, type SQLTagStore } from 'node:sqlite'

/**
 * Runs at every opening. "IF NOT EXISTS" keeps stored rows, but also means that a column added
 * here does not reach a table that is already there. Foreign keys are a setting of the connection,
 * not of the file: without that line, deleting a user would leave their sessions, skills and
 * frames behind. The check on signing_key holds it to one row.
 */
const TABLES = `
  PRAGMA journal_mode = WAL;
  PRAGMA synchronous = NORMAL;
  PRAGMA foreign_keys = ON;

  CREATE TABLE IF NOT EXISTS signing_key (id INTEGER PRIMARY KEY CHECK (id = 1), value TEXT NOT NULL) STRICT;

  CREATE TABLE IF NOT EXISTS users (
    id TEXT PRIMARY KEY,
    email TEXT NOT NULL UNIQUE COLLATE NOCASE,
    password TEXT,
    provider TEXT NOT NULL,
    full_name TEXT,
    created_at TEXT NOT NULL,
    confirmed_at TEXT,
    desktop_first_used_at TEXT
  ) STRICT;

  CREATE TABLE IF NOT EXISTS sessions (
    id TEXT PRIMARY KEY,
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE
  ) STRICT;

  CREATE TABLE IF NOT EXISTS refresh_tokens (
    hash TEXT PRIMARY KEY,
    session_id TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE,
    spent INTEGER NOT NULL DEFAULT 0
  ) STRICT;

  CREATE TABLE IF NOT EXISTS tickets (
    hash TEXT PRIMARY KEY,
    purpose TEXT NOT NULL,
    body TEXT NOT NULL,
    expires_at INTEGER NOT NULL
  ) STRICT;

  CREATE TABLE IF NOT EXISTS mail (
    id INTEGER PRIMARY KEY,
    at TEXT NOT NULL,
    recipient TEXT NOT NULL,
    subject TEXT NOT NULL,
    link TEXT NOT NULL
  ) STRICT;

  CREATE TABLE IF NOT EXISTS skills (
    id TEXT PRIMARY KEY,
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    name TEXT NOT NULL,
    description TEXT NOT NULL,
    content TEXT NOT NULL,
    category TEXT NOT NULL,
    tags TEXT NOT NULL,
    status TEXT NOT NULL,
    updated_at TEXT NOT NULL
  ) STRICT;

  CREATE TABLE IF NOT EXISTS choices (
    owner TEXT NOT NULL,
    name TEXT NOT NULL,
    value TEXT NOT NULL,
    PRIMARY KEY (owner, name)
  ) STRICT;

  CREATE TABLE IF NOT EXISTS frames (
    ref TEXT PRIMARY KEY,
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    media_type TEXT NOT NULL,
    image BLOB NOT NULL,
    expires_at INTEGER NOT NULL
  ) STRICT;

  CREATE TABLE IF NOT EXISTS visits (
    id TEXT PRIMARY KEY,
    at INTEGER NOT NULL,
    attribution TEXT NOT NULL,
    install_found INTEGER NOT NULL DEFAULT 0
  ) STRICT;

  CREATE TABLE IF NOT EXISTS records (
    id INTEGER PRIMARY KEY,
    at TEXT NOT NULL,
    kind TEXT NOT NULL,
    name TEXT NOT NULL,
    person TEXT NOT NULL,
    uuid TEXT UNIQUE,
    body TEXT NOT NULL
  ) STRICT;
  CREATE INDEX IF NOT EXISTS records_by_kind ON records (kind, id);
`

/** Every statement is a tagged template, so what callers send is always a parameter. */
export type Sql = SQLTagStore

export function openDatabase(folder: string): { sql: Sql; close(): void } {
  // The folder must exist, for SQLite creates the file only. A statement that meets another
  // connection's lock waits up to two seconds before it fails.
  const database = new DatabaseSync(join(folder, 'service.sqlite'), { timeout: 2000 })
  database.exec(TABLES)
  // The store keeps prepared statements for reuse, keyed by the template's text.
  return { sql: database.createTagStore(), close: () => database.close() }
}
