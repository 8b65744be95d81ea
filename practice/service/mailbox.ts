/** Keeps the mail that would be sent, for the mail page. */
import type { Mail } from '../../service/accounts/mail.ts'
import type { Sql } from '../../service/tables/database.ts'

/**
 * `at` is when the mail was kept, as ISO text in UTC.
 */
export interface SentMail extends Mail {
  at: string
}

/**
 * SQLite numbers the rows itself when `id` is left out, so ordering by `id` separates mails kept
 * within the same millisecond. `IF NOT EXISTS` lets the script run again on a database that has
 * the table.
 */
export const MAIL_TABLES = `
  CREATE TABLE IF NOT EXISTS mail (
    id INTEGER PRIMARY KEY,
    at TEXT NOT NULL,
    recipient TEXT NOT NULL,
    subject TEXT NOT NULL,
    link TEXT NOT NULL
  ) STRICT;
`

export function keepMail(sql: Sql, { recipient, subject, link }: Mail): void {
  sql.run`INSERT INTO mail (at, recipient, subject, link)
    VALUES (${new Date().toISOString()}, ${recipient}, ${subject}, ${link})`
}

/** Newest first. */
export const listMail = (sql: Sql) =>
  sql.all`SELECT at, recipient, subject, link FROM mail ORDER BY id DESC LIMIT 100` as unknown as SentMail[]
