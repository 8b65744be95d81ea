/**
 * SQL for a table of images, whose rows go with their user.
 */
export const FRAME_TABLES = `
  CREATE TABLE IF NOT EXISTS frames (
    ref TEXT PRIMARY KEY,
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    media_type TEXT NOT NULL,
    image BLOB NOT NULL,
    expires_at INTEGER NOT NULL
  ) STRICT;
`
