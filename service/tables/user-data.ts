/**
 * SQL for what belongs to a user: skills, skill builds, choices and roadmaps. It runs at every
 * opening of the database, so the delete statement does too, and a choice named 'tools' doesn't
 * outlast the next start. `owner` in `choices` references no table, so deleting a user doesn't
 * cascade to it.
 */
export const USER_DATA_TABLES = `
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

  CREATE TABLE IF NOT EXISTS skill_builds (
    id TEXT PRIMARY KEY,
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    messages TEXT NOT NULL
  ) STRICT;

  CREATE TABLE IF NOT EXISTS choices (
    owner TEXT NOT NULL,
    name TEXT NOT NULL,
    value TEXT NOT NULL,
    PRIMARY KEY (owner, name)
  ) STRICT;

  -- Earlier versions chose the user's tools by texts that Jarn had only read.
  DELETE FROM choices WHERE name = 'tools';

  CREATE TABLE IF NOT EXISTS roadmaps (
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    key TEXT NOT NULL,
    roadmap TEXT NOT NULL,
    idea TEXT NOT NULL,
    plan TEXT NOT NULL,
    is_active INTEGER NOT NULL,
    PRIMARY KEY (user_id, key)
  ) STRICT;
`
