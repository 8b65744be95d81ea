/**
 * SQL for stored objects. A name is unique per user, and the rows go with their user.
 */
export const OBJECT_TABLES = `
  CREATE TABLE IF NOT EXISTS objects (
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    name TEXT NOT NULL,
    etag TEXT NOT NULL,
    content_type TEXT NOT NULL,
    body BLOB NOT NULL,
    PRIMARY KEY (user_id, name)
  ) STRICT;
`
