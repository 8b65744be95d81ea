import { existsSync, mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'

export interface PracticeMessage {
  /** The phone number or mail address of the other person; in a group, of the sender. */
  with: string
  text: string
  at: Date
  fromMe?: boolean
  /** Newer versions of macOS leave `text` empty, and have the text only among its attributes. */
  isAttributed?: boolean
  /** The names of the groups that it is in. Without one, it is between two people. */
  groups?: readonly string[]
  /** 2000 is a heart. */
  reaction?: number
  isDeleted?: boolean
  isTakenBack?: boolean
}

/** The tables of the app Messages, with the columns that programs read. */
const TABLES = `
  CREATE TABLE handle (id TEXT, service TEXT);
  CREATE TABLE chat (guid TEXT, chat_identifier TEXT, display_name TEXT, style INTEGER);
  CREATE TABLE message (
    guid TEXT, text TEXT, attributedBody BLOB, handle_id INTEGER, is_from_me INTEGER, date INTEGER,
    associated_message_type INTEGER, item_type INTEGER, date_retracted INTEGER, is_empty INTEGER,
    message_summary_info BLOB
  );
  CREATE TABLE chat_message_join (chat_id INTEGER, message_id INTEGER);
  CREATE TABLE chat_handle_join (chat_id INTEGER, handle_id INTEGER);
  CREATE TABLE chat_recoverable_message_join (chat_id INTEGER, message_id INTEGER);
`
const APPLE_EPOCH_MS = 978_307_200_000

function lengthOf(bytes: number): Buffer {
  if (bytes < 0x80) return Buffer.of(bytes)
  const length = Buffer.alloc(3, 0x81)
  length.writeUInt16LE(bytes, 1)
  return length
}

/** The text as an archived NSAttributedString. */
export function attributedBody(text: string): Buffer {
  const bytes = Buffer.from(text)
  return Buffer.concat([
    Buffer.from('\x04\x0bstreamtyped\x81\xe8\x03\x84\x01@\x84\x84\x84\x12NSAttributedString\x00', 'latin1'),
    Buffer.from('\x84\x84\x08NSObject\x00\x85\x92\x84\x84\x84\x08NSString\x01\x94\x84\x01+', 'latin1'),
    lengthOf(bytes.length),
    bytes,
    Buffer.from('\x86\x84\x02iI\x01', 'latin1'),
  ])
}

export const messagesPath = (home: string): string => join(home, 'Library/Messages/chat.db')

/** Adds messages to the database of the app Messages, which is created when it is missing. */
export async function addMessages(home: string, messages: readonly PracticeMessage[]): Promise<void> {
  const { DatabaseSync } = await import('node:sqlite')
  const path = messagesPath(home)
  const isNew = !existsSync(path)
  mkdirSync(dirname(path), { recursive: true })
  const database = new DatabaseSync(path)
  if (isNew) database.exec(`PRAGMA journal_mode = wal; ${TABLES}`)

  const insert = (table: string, row: Record<string, string | number | bigint | Buffer | null>): number => {
    const columns = Object.keys(row)
    const values = columns.map((name) => `:${name}`).join(', ')
    return Number(
      database.prepare(`INSERT INTO ${table} (${columns.join(', ')}) VALUES (${values})`).run(row)
        .lastInsertRowid,
    )
  }
  const idOf = (table: string, column: string, value: string, row: () => number): number =>
    (database.prepare(`SELECT ROWID AS id FROM ${table} WHERE ${column} = ?`).get(value)?.id as number) ??
    row()

  for (const message of messages) {
    const { with: address, text, at, groups, reaction = 0 } = message
    const handle = idOf('handle', 'id', address, () => insert('handle', { id: address, service: 'iMessage' }))
    const chats = (groups ?? ['']).map((name) =>
      idOf('chat', 'chat_identifier', name || address, () =>
        insert('chat', {
          guid: `any;${name ? '+' : '-'};${name || address}`,
          chat_identifier: name || address,
          display_name: name,
          style: name ? 43 : 45,
        }),
      ),
    )
    const id = insert('message', {
      guid: crypto.randomUUID(),
      text: message.isAttributed ? null : text,
      attributedBody: message.isAttributed ? attributedBody(text) : null,
      handle_id: handle,
      is_from_me: Number(message.fromMe ?? false),
      date: BigInt(at.getTime() - APPLE_EPOCH_MS) * 1_000_000n,
      associated_message_type: reaction,
      item_type: 0,
      date_retracted: message.isTakenBack ? 1 : 0,
      is_empty: 0,
      message_summary_info: null,
    })
    for (const chat of chats) {
      const row = { chat_id: chat, message_id: id }
      insert(message.isDeleted ? 'chat_recoverable_message_join' : 'chat_message_join', row)
      const members = database.prepare('SELECT 1 FROM chat_handle_join WHERE chat_id = ? AND handle_id = ?')
      if (!members.get(chat, handle)) insert('chat_handle_join', { chat_id: chat, handle_id: handle })
    }
  }
  database.close()
}

/** Sends a text into a chat, or to a phone number or mail address. */
export async function sendMessage(
  home: string,
  [text = '', chat = '', address = '']: string[],
): Promise<void> {
  const to = chat.split(';').at(-1) || address
  await addMessages(home, [{ with: to, text, at: new Date(), fromMe: true, isAttributed: true }])
}

/** The messages of a Mac that was never used. */
export async function prepareMessages(home: string): Promise<void> {
  if (existsSync(messagesPath(home))) return
  const yesterday = new Date()
  yesterday.setDate(yesterday.getDate() - 1)
  const at = (hour: number, minute: number) => new Date(new Date(yesterday).setHours(hour, minute, 0, 0))
  await addMessages(home, [
    { with: '+447700900456', at: at(9, 2), text: 'Ferry leaves at ten' },
    { with: '+447700900123', at: at(20, 14), text: 'The keys are under the blue pot', isAttributed: true },
    { with: '+447700900123', at: at(20, 20), text: 'Thank you, see you on Friday', fromMe: true },
  ])
}
