/**
 * SQL for desktops and their phones. Deleting a user removes the desktops, and through them the
 * phones. A public key is unique only within one user or one desktop. A phone starts neither
 * approved nor revoked.
 */
export const PHONE_TABLES = `
  CREATE TABLE IF NOT EXISTS desktops (
    id TEXT PRIMARY KEY,
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    name TEXT NOT NULL,
    public_key TEXT NOT NULL,
    code_hash TEXT,
    code_expires_at INTEGER,
    UNIQUE (user_id, public_key)
  ) STRICT;

  CREATE TABLE IF NOT EXISTS phones (
    id TEXT PRIMARY KEY,
    desktop_id TEXT NOT NULL REFERENCES desktops ON DELETE CASCADE,
    name TEXT NOT NULL,
    platform TEXT NOT NULL,
    public_key TEXT NOT NULL,
    approved INTEGER NOT NULL DEFAULT 0,
    revoked INTEGER NOT NULL DEFAULT 0,
    created_at TEXT NOT NULL,
    last_seen_at TEXT NOT NULL,
    UNIQUE (desktop_id, public_key)
  ) STRICT;
`
