/**
 * SQL for the account tables. Deleting a user removes the sessions, and through them the refresh
 * tokens. The check on `id` holds `signing_key` to one row, and `NOCASE` makes emails that differ
 * only in ASCII case collide.
 */
export const ACCOUNT_TABLES = `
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
    session_id TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE
  ) STRICT;

  CREATE TABLE IF NOT EXISTS tickets (
    hash TEXT PRIMARY KEY,
    purpose TEXT NOT NULL,
    body TEXT NOT NULL,
    expires_at INTEGER NOT NULL
  ) STRICT;
`
