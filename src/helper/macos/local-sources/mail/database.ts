import { open, readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { Refusal } from '../../../program/commands/command.ts'
import { readDatabase } from '../read-database.ts'
import { fittingMails, type MailRow, type MailSearch, personText } from './rows.ts'

/** Mail names the folder of its files after their format, and may leave that of an older one behind. */
const FORMAT = /^V(\d+)$/

const MAILS = `
  SELECT m.ROWID AS id, m.subject_prefix AS prefix, s.subject, a.address, a.comment AS name, b.url,
    m.date_received AS seconds, m.read
  FROM messages m
  LEFT JOIN subjects s ON s.ROWID = m.subject
  LEFT JOIN addresses a ON a.ROWID = m.sender
  LEFT JOIN mailboxes b ON b.ROWID = m.mailbox
  WHERE m.deleted = 0`

interface IndexedMail extends MailRow {
  account: string
}

const indexIn = (folder: string) => join(folder, 'MailData/Envelope Index')

/** Returns the folder of Mail's files, or undefined when there is none that the system lets Jarn read. */
export async function findMailFolder(home: string): Promise<string | undefined> {
  const root = join(home, 'Library/Mail')
  const formats = (await readdir(root).catch(() => [])).flatMap((name) =>
    Number(FORMAT.exec(name)?.[1] ?? []),
  )
  const folder = join(root, `V${Math.max(0, ...formats)}`)
  try {
    await (await open(indexIn(folder))).close()
    return folder
  } catch {
    return undefined
  }
}

/** Reads "imap://ACCOUNT/Work/Invoices%202026". */
function mailboxAt(url: string): { account: string; mailbox: string } {
  const [, account = '', path = ''] = /^[^:]*:\/\/([^/]*)\/?(.*)$/s.exec(url) ?? []
  try {
    return { account, mailbox: decodeURIComponent(path) }
  } catch {
    return { account, mailbox: path }
  }
}

function* mailsIn(database: DatabaseSync, condition = '', ...values: number[]): Generator<IndexedMail> {
  const sql = `${MAILS} ${condition} ORDER BY m.date_received DESC`
  for (const { id, prefix, subject, name, address, url, seconds, read } of database
    .prepare(sql)
    .iterate(...values))
    yield {
      id: Number(id),
      from: personText({ name: String(name ?? ''), address: String(address ?? '') }),
      subject: `${prefix ?? ''}${subject ?? ''}`,
      at: Number(seconds) * 1000,
      isUnread: !read,
      ...mailboxAt(String(url ?? '')),
    }
}

/** Mail's own index, which has no texts. Mail may be closed. */
export function createMailIndex(folder: string) {
  const read = <Result>(work: (database: DatabaseSync) => Result): Result =>
    readDatabase(indexIn(folder), new Refusal('access_off', { detail: 'mail' }), work)
  return {
    /** The newest ones come first. */
    find: (search: MailSearch): MailRow[] => read((database) => fittingMails(mailsIn(database), search)),
    byId: (id: number): IndexedMail | undefined =>
      read((database) => [...mailsIn(database, 'AND m.ROWID = ?', id)][0]),
  }
}
