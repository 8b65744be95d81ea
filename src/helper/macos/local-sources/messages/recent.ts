import { isMessageAddress } from '../../../../shared/connectors/message-address.ts'
import { numberOr, textOr } from '../../../../shared/util/json.ts'
import { Refusal } from '../../../program/commands/command.ts'
import { addressesOf, type Person, readPeople } from '../contacts.ts'
import { type Op, searchWords } from '../op.ts'
import type { RunScript } from '../run-script.ts'
import { readTime, timeText } from '../times.ts'
import { isSameAddress } from './addresses.ts'
import { archivedText } from './archived-text.ts'
import { withMessages } from './database.ts'

const MAX_MESSAGES = 20

/** The numbers of a chat between two people, and of the first reaction among the kinds of messages. */
const TWO_PEOPLE = 45
const FIRST_REACTION = 1000

/** In ms since 1970; the database counts nanoseconds since 2001. */
const AT = 'm.date / 1000000 + 978307200000'

/** Leaves out reactions, changes of a group, and what was deleted or taken back. A message in several chats comes once. */
const messagesQuery = (isWanted: string) => `
  SELECT m.text, m.attributedBody AS body, m.is_from_me AS isMine, ${AT} AS at,
    h.id AS sender, c.style, c.chat_identifier AS chat, c.display_name AS name
  FROM message m
  LEFT JOIN handle h ON h.ROWID = m.handle_id
  LEFT JOIN chat c ON c.ROWID = (SELECT MIN(chat_id) FROM chat_message_join WHERE message_id = m.ROWID)
  WHERE IFNULL(m.item_type, 0) = 0 AND IFNULL(m.associated_message_type, 0) < ${FIRST_REACTION}
    AND IFNULL(m.date_retracted, 0) = 0
    AND NOT (IFNULL(m.is_empty, 0) = 1 AND IFNULL(INSTR(m.message_summary_info, CAST('Rrp' AS BLOB)), 0) > 0)
    AND m.ROWID NOT IN (SELECT message_id FROM chat_recoverable_message_join)
    AND ${AT} >= ? AND ${isWanted}
  ORDER BY m.date DESC LIMIT ?`

/** What the person wrote, and what the user wrote to them alone. */
const withPerson = (handles: readonly number[]) => `(
  (m.is_from_me = 0 AND m.handle_id IN (${handles.join()})) OR
  (m.is_from_me = 1 AND c.style = ${TWO_PEOPLE} AND EXISTS (
    SELECT 1 FROM chat_handle_join WHERE chat_id = c.ROWID AND handle_id IN (${handles.join()}))))`

/** Attachments and what apps put into a message have a place in its text. */
const shownText = (text: string) => text.replaceAll('\uFFFC', '[attachment]').replaceAll('\uFFFD', '').trim()

export function createRecentMessages(home: string, runScript: RunScript): Op {
  /** Messages knows only numbers and addresses; their names are in the contacts. */
  async function peopleFor(person: string): Promise<Person[]> {
    if (person && !isMessageAddress(person)) {
      const people = await readPeople(runScript, searchWords(person))
      if (people.length === 0)
        throw new Refusal('not_found', { detail: `nobody in the contacts is called ${person}` })
      // Without this, it would look as if they had not written.
      if (!people.some((each) => addressesOf(each).length > 0))
        throw new Refusal('not_found', { detail: `the contacts have no number of ${person}` })
      return people
    }
    return readPeople(runScript, []).catch(() => [])
  }

  return async ({ person: said, since, limit }) => {
    const person = textOr(said, '').trim()
    const from = readTime(since)?.at ?? 0
    // A refused access to the messages comes first.
    await withMessages(home, () => {})
    const people = await peopleFor(person)
    const wanted = isMessageAddress(person) ? [person] : people.flatMap(addressesOf)
    const nameOf = (address: string) =>
      people.find((each) => addressesOf(each).some((own) => isSameAddress(own, address)))?.name ?? address

    const max = numberOr(limit, MAX_MESSAGES)
    const rows = await withMessages(home, (query) => {
      if (!person) return query(messagesQuery('TRUE'), from, max + 1)
      const handles = query('SELECT ROWID AS row, id FROM handle').flatMap(({ row, id }) =>
        wanted.some((address) => isSameAddress(address, String(id))) ? Number(row) : [],
      )
      return query(messagesQuery(withPerson(handles)), from, max + 1)
    })
    return {
      messages: rows.slice(0, max).map(({ text, body, isMine, at, sender, style, chat, name }) => {
        const isGroup = style !== null && style !== TWO_PEOPLE
        return {
          from: isMine ? 'me' : nameOf(textOr(sender, 'unknown')),
          ...(Boolean(isMine) && !isGroup && { to: nameOf(textOr(chat, 'unknown')) }),
          ...(isGroup && { group: textOr(name, '') || 'a group' }),
          text: shownText(textOr(text, '') || (body instanceof Uint8Array ? archivedText(body) : '')),
          at: timeText(Number(at)),
        }
      }),
      truncated: rows.length > max,
    }
  }
}
