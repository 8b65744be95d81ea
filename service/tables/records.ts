/**
 * SQL for visits and records. A second record with the same `uuid` is rejected, but null may
 * repeat. The index finds one kind in `id` order.
 */
export const RECORD_TABLES = `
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
