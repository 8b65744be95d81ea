/**
 * SQL for the atlas rows. They outlive their user, whose deletion only sets `user_id` to null. The
 * index also serves a search by `status` alone.
 */
export const ATLAS_TABLES = `
  CREATE TABLE IF NOT EXISTS atlas_rows (
    id TEXT PRIMARY KEY,
    list TEXT NOT NULL CHECK (list IN ('entries', 'packs', 'rejected')),
    identity TEXT NOT NULL,
    bundle_id TEXT NOT NULL,
    origin TEXT NOT NULL,
    row TEXT NOT NULL,
    status TEXT NOT NULL CHECK (status IN ('pending', 'published')),
    user_id TEXT REFERENCES users ON DELETE SET NULL,
    received_at TEXT NOT NULL
  ) STRICT;
  CREATE INDEX IF NOT EXISTS atlas_rows_by_app ON atlas_rows (status, bundle_id);
`
