/*
 * Keeps a practice mail store below a home folder. `writeMails` puts the same mails in three
 * places: a JSON list, an SQLite index and one file for each mail that has one. `mailsIn` reads
 * only the JSON list, so the three agree only as long as they are written together. Drafts are
 * separate: `leaveDraft` appends them to a file of JSON lines, which `draftsIn` reads.
 */
import { appendFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

export interface PracticeMail {
  /**
   * Must be unique, since it is the primary key in the index. It also decides the name and folder
   * of the mail's file.
   */
  id: number
  /** "Larkspur Bank <cards@larkspur-bank.example>" */
  from: string
  subject: string
  /**
   * Becomes a string in the JSON list, and `mailsIn` turns it back into a Date.
   */
  at: Date
  text: string
  /** An HTML part in place of the plain text. */
  html?: string
  /**
   * A slash nests mailboxes, as in "Money/Bank". Without a value, the mail is in INBOX.
   */
  mailbox?: string
  /** Belongs to the user's second account. */
  isOther?: boolean
  isRead?: boolean
  isDeleted?: boolean
  /** Where the text is: in a whole file, in one whose attachments lie elsewhere, or only on the server. */
  file?: 'whole' | 'partial' | 'none'
}

export interface PracticeDraft {
  to: string
  subject: string
  body: string
}

const [ACCOUNT, OTHER_ACCOUNT] = [
  '3F0C8A52-6D1B-4E5F-9A27-0B6C1D2E3F40',
  'C1D7F3A0-2B94-4C68-8E15-6A9F0D3B7E52',
]
const accountOf = ({ isOther }: PracticeMail) => (isOther ? OTHER_ACCOUNT : ACCOUNT)
const STORE = '9B1E7C34-58A0-4D26-8F13-7A5D4C3B2E10'

/**
 * In `messages`, the columns `subject`, `sender` and `mailbox` hold the ROWIDs of rows in the
 * other three tables. The inserts name no columns, so their values must follow the order given
 * here.
 */
const TABLES = `
  CREATE TABLE subjects (ROWID INTEGER PRIMARY KEY, subject TEXT);
  CREATE TABLE addresses (ROWID INTEGER PRIMARY KEY, address TEXT, comment TEXT);
  CREATE TABLE mailboxes (ROWID INTEGER PRIMARY KEY, url TEXT, total_count INTEGER, unread_count INTEGER);
  CREATE TABLE messages (ROWID INTEGER PRIMARY KEY, subject INTEGER, subject_prefix TEXT, sender INTEGER,
    mailbox INTEGER, date_received INTEGER, date_sent INTEGER, read INTEGER, flagged INTEGER, deleted INTEGER);`

export const mailIndexPath = (home: string): string => join(home, 'Library/Mail/V10/MailData/Envelope Index')
/** What the app knows without its index. */
export const appFile = (home: string, name: string) => join(home, 'Library/Containers/com.apple.mail', name)

/**
 * The empty line ends the headers, so this part has to come last in the source. Base64 keeps the
 * body plain ASCII whatever the text contains.
 */
const partOf = ({ text, html }: PracticeMail) => {
  const [type, content] = html ? ['html', html] : ['plain', text]
  return `Content-Type: text/${type}; charset=utf-8\r\nContent-Transfer-Encoding: base64\r\n\r\n${Buffer.from(content).toString('base64')}`
}

function writeFile(home: string, mail: PracticeMail): void {
  const { id, from, subject, at, mailbox = 'INBOX', file = 'whole' } = mail
  // Such a mail still gets its row in the index, just no file.
  if (file === 'none') return
  const source = [
    `From: ${from}`,
    'To: Robin <robin@larkspur.example>',
    `Subject: =?utf-8?B?${Buffer.from(subject).toString('base64')}?=`,
    `Date: ${at.toUTCString()}`,
    'MIME-Version: 1.0',
    partOf(mail),
  ].join('\r\n')
  // The thousands of the id, with their digits reversed, name the nested folders: 106847 gives 106
  // and so 6/0/1, 8632 gives 8, and 42 lies directly in Data.
  const digits = id < 1000 ? [] : [...String(Math.trunc(id / 1000))].reverse()
  // "Money/Bank" becomes Money.mbox/Bank.mbox.
  const box = mailbox.split('/').map((name) => `${name}.mbox`)
  const name = file === 'partial' ? `${id}.partial.emlx` : `${id}.emlx`
  const path = join(
    home,
    'Library/Mail/V10',
    accountOf(mail),
    ...box,
    STORE,
    'Data',
    ...digits,
    'Messages',
    name,
  )
  mkdirSync(dirname(path), { recursive: true })
  // The first line tells how many bytes the mail has, and the property list follows right after
  // them. It has to count bytes, not characters, or a name with an accent would shift the end.
  writeFileSync(path, `${Buffer.byteLength(source)}   \n${source}<?xml version="1.0"?><plist/>`)
}

/** The mails that the app shows, the newest first. */
export function mailsIn(home: string): PracticeMail[] {
  const path = appFile(home, 'mails.json')
  if (!existsSync(path)) return []
  // The type promises more than the JSON holds: `at` is still a string here, so it has to be
  // converted before the sort can call `getTime`.
  const mails: PracticeMail[] = JSON.parse(readFileSync(path, 'utf8'))
  return mails
    .filter(({ isDeleted }) => !isDeleted)
    .map((mail) => ({ ...mail, at: new Date(mail.at) }))
    .sort((one, other) => other.at.getTime() - one.at.getTime())
}

/** Writes the mails of the app Mail, with its index and their files. */
export async function writeMails(home: string, mails: readonly PracticeMail[]): Promise<void> {
  // Loaded only when mails are written, so reading mails or handling drafts works without the
  // SQLite module.
  const { DatabaseSync } = await import('node:sqlite')
  for (const path of [mailIndexPath(home), appFile(home, 'mails.json')])
    mkdirSync(dirname(path), { recursive: true })
  writeFileSync(appFile(home, 'mails.json'), JSON.stringify(mails))
  const database = new DatabaseSync(mailIndexPath(home))
  // The journal mode comes before BEGIN because SQLite can't switch to WAL inside a transaction.
  // The tables are created without a check for old ones, so the index must not exist yet.
  database.exec(`PRAGMA journal_mode = wal; BEGIN; ${TABLES}`)
  // NULL lets SQLite choose the ROWID, which is returned so that the row in `messages` can refer
  // to it.
  const insert = (table: string, ...values: (string | number)[]) =>
    Number(
      database
        .prepare(`INSERT INTO ${table} VALUES (NULL, ${values.map(() => '?').join(', ')})`)
        .run(...values).lastInsertRowid,
    )
  for (const mail of mails) {
    const { id, from, subject, at, mailbox = 'INBOX', isRead = false, isDeleted = false } = mail
    // "Ben Okafor <ben@harbour-ferries.example>" is split into name and address. A sender without
    // angle brackets is taken whole as the address, with an empty name.
    const [, name = '', address = from] = /^(.*) <(.*)>$/.exec(from) ?? []
    // "Re: Ferry times" is stored as the prefix "Re: " and the subject "Ferry times"; a reader has
    // to join the two again.
    const [, prefix = '', title = ''] = /^((?:Re: )?)(.*)$/s.exec(subject) ?? []
    const seconds = Math.trunc(at.getTime() / 1000)
    // The parts are encoded one by one, so that the slashes between nested mailboxes stay
    // separators.
    const url = `imap://${accountOf(mail)}/${mailbox.split('/').map(encodeURIComponent).join('/')}`
    const subjectRow = insert('subjects', title)
    const sender = insert('addresses', address, name)
    // Each mail gets its own mailbox row, so the same url can occur in several rows.
    const box = insert('mailboxes', url, 0, 0)
    // Here the ROWID is the mail's own id, the fixed 0 is `flagged`, and both dates get the same
    // second.
    database
      .prepare('INSERT INTO messages VALUES (?, ?, ?, ?, ?, ?, ?, ?, 0, ?)')
      .run(id, subjectRow, prefix, sender, box, seconds, seconds, Number(isRead), Number(isDeleted))
    writeFile(home, mail)
  }
  database.exec('COMMIT')
  database.close()
}

/** Opens a new mail, as Mail reads the address: a plus stays one. */
export function leaveDraft(home: string, address: string): void {
  const [to = '', query = ''] = address.replace(/^mailto:/i, '').split('?')
  // An address without a query yields one entry with an empty name, which does no harm: subject
  // and body then fall back to empty texts.
  const fields = Object.fromEntries(
    query.split('&').map((field) => field.split('=').map(decodeURIComponent) as [string, string]),
  )
  const { subject = '', body = '' } = fields
  const draft: PracticeDraft = { to: decodeURIComponent(to), subject, body }
  const path = appFile(home, 'drafts.jsonl')
  mkdirSync(dirname(path), { recursive: true })
  // JSON escapes the line breaks of a body, so each draft stays on one line.
  appendFileSync(path, `${JSON.stringify(draft)}\n`)
}

export function draftsIn(home: string): PracticeDraft[] {
  const path = appFile(home, 'drafts.jsonl')
  if (!existsSync(path)) return []
  // Without the trim, the line break after the last draft would leave an empty line that
  // JSON.parse rejects.
  return readFileSync(path, 'utf8')
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line))
}

/** The mails of a Mac that was never used. */
export async function prepareMails(home: string): Promise<void> {
  // Keeps the mails of an earlier run, and keeps `writeMails` from creating its tables twice.
  if (existsSync(appFile(home, 'mails.json'))) return
  const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000)
  await writeMails(home, [
    {
      id: 106_847,
      from: 'Larkspur Bank <cards@larkspur-bank.example>',
      subject: 'Your new card',
      at: hoursAgo(3),
      text: 'Your new card arrives on Friday. Its number comes in a letter of its own.',
      html: '<p>Your new card arrives on <b>Friday</b>. Its number comes in a letter of its own.</p>',
    },
    {
      id: 106_802,
      from: 'Ben Okafor <ben@harbour-ferries.example>',
      subject: 'Re: Ferry times',
      at: hoursAgo(20),
      text: 'The first one leaves at ten.',
      isRead: true,
      file: 'none',
    },
    {
      id: 106_790,
      from: 'Harbour Choir <choir@harbour.example>',
      subject: 'Practice on Tuesday',
      at: hoursAgo(2),
      text: 'We begin at seven.',
      isOther: true,
    },
    {
      id: 8632,
      from: 'Larkspur Bank <notice@larkspur-bank.example>',
      subject: 'Your statement for May',
      at: hoursAgo(300),
      text: 'Your statement is ready.',
      mailbox: 'Money/Bank',
      isRead: true,
    },
    {
      id: 42,
      from: 'Bank prize <winner@prize.example>',
      subject: 'You have won',
      at: hoursAgo(40),
      text: 'Send us your card number.',
      mailbox: 'Junk',
    },
    {
      id: 106_800,
      from: 'Larkspur Bank <notice@larkspur-bank.example>',
      subject: 'A test',
      at: hoursAgo(1),
      text: 'Please ignore this mail.',
      isDeleted: true,
    },
  ])
}
