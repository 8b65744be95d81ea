import { appendFile, mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { type Command, Refusal, requestOf } from '../../../../src/helper/program/commands/command.ts'
import type { PermissionId } from '../../../../src/platform/chromium/protocol.ts'
import type { MacForHelper } from '../deps.ts'
import { createOwnData, type PracticeEvent } from '../local-sources/own-data.ts'
import { fileFind } from '../spotlight/filefind.ts'

/** The permission of each part of the user's data, and the word for its absence. */
const PARTS = {
  calendar: { permission: 'calendar', off: ['calendar_off'] },
  reminders: { permission: 'reminders', off: ['reminders_off'] },
  contacts: { permission: 'contacts', off: ['contacts_off'] },
  notes: { permission: 'automation', off: ['access_off', { detail: 'notes' }] },
  messages: { permission: 'automation', off: ['access_off', { detail: 'messages' }] },
} as const satisfies Record<string, { permission: PermissionId; off: [string, object?] }>
type Part = keyof typeof PARTS

/** What a request for access asks about. */
const REQUESTS: Record<string, Part[]> = {
  calendar: ['calendar', 'reminders'],
  events: ['calendar'],
  contacts: ['contacts'],
  notes: ['notes'],
  messages: ['messages'],
}

interface Search {
  query?: string
  start?: string
  end?: string
  limit?: number
}

const holds = (row: object, query = '') => {
  const text = JSON.stringify(row).toLowerCase()
  return query
    .toLowerCase()
    .split(/\s+/)
    .every((word) => text.includes(word))
}

function isInRange({ start, end, all_day }: PracticeEvent, range: Search): boolean {
  const until = all_day ? `${end}T23:59` : end
  return (
    Date.parse(until) > Date.parse(range.start ?? '1970-01-01') &&
    Date.parse(all_day ? `${start}T00:00` : start) < Date.parse(range.end ?? '2100-01-01')
  )
}

/** The Mac's own sources. Other apps see the user's data through them only with the user's permission. */
export function createLocalSourceCommands(mac: MacForHelper): Record<string, Command> {
  const data = createOwnData(mac.home)
  const access = () => {
    const words = mac.state().permissions
    return Object.fromEntries(
      Object.entries(PARTS).map(([part, { permission }]) => [part, words[permission]]),
    )
  }

  async function listEvents(search: Search) {
    const found = (await data.events()).filter((row) => holds(row, search.query) && isInRange(row, search))
    const sorted = found.toSorted((one, other) => one.start.localeCompare(other.start))
    return { events: sorted.slice(0, search.limit), truncated: sorted.length > (search.limit ?? 200) }
  }

  async function createEvent({ title, start, end, ...more }: Partial<PracticeEvent>) {
    if (!title || !start || !end || !(Date.parse(end) > Date.parse(start))) throw new Refusal('bad_input')
    const { all_day, location, notes } = more
    await data.addEvent({
      id: crypto.randomUUID(),
      title,
      start,
      end,
      ...(all_day && { all_day }),
      ...(location && { location }),
      ...(notes && { notes }),
    })
    return { created: { calendar: 'Home' } }
  }

  async function createReminder({ title, due }: { title?: string; due?: string }) {
    if (!title || Number.isNaN(Date.parse(due ?? ''))) throw new Refusal('bad_input')
    const folder = join(mac.home, 'Library', 'Reminders')
    await mkdir(folder, { recursive: true })
    await appendFile(join(folder, 'items.jsonl'), `${JSON.stringify({ title, due })}\n`)
    return { created: { list: 'Reminders' } }
  }

  async function findNotes({ query, limit }: Search) {
    const notes = await mac.screen.call('listNotes')
    return { notes: notes.filter((note) => holds(note, query)).slice(0, limit) }
  }

  async function readNote({ id }: { id?: string }) {
    const note = (await mac.screen.call('listNotes')).find((each) => each.id === id)
    if (!note) throw new Refusal('not_found')
    return note
  }

  const ops: Record<string, { needs: Part; run(input: object): Promise<object> }> = {
    calendar_list_events: { needs: 'calendar', run: listEvents },
    calendar_search: { needs: 'calendar', run: listEvents },
    calendar_create_event: { needs: 'calendar', run: createEvent },
    reminders_list: { needs: 'reminders', run: async () => ({ reminders: await data.reminders() }) },
    reminders_create: { needs: 'reminders', run: createReminder },
    contacts_search: {
      needs: 'contacts',
      run: async ({ query }: Search) => ({
        contacts: (await data.contacts()).filter((row) => holds(row, query)),
      }),
    },
    messages_recent: {
      needs: 'messages',
      run: async ({ person }: { person?: string }) => ({
        messages: (await data.messages()).filter((row) => holds(row, person)),
      }),
    },
    notes_search: { needs: 'notes', run: findNotes },
    notes_read: { needs: 'notes', run: readNote },
  }

  return {
    filefind: fileFind,
    async localsource({ args: [word = ''], input }) {
      if (word === 'access') return { ok: true, ...access() }
      if (word === 'request') {
        const { source = '' } = requestOf<{ source?: string }>(input)
        for (const part of REQUESTS[source] ?? []) await mac.askPermission(PARTS[part].permission)
        return { ok: true, ...access() }
      }
      const op = Object.hasOwn(ops, word) ? ops[word]! : undefined
      if (!op) throw new Refusal('bad_input', { detail: 'unknown op' })
      const { permission, off } = PARTS[op.needs]
      if (mac.state().permissions[permission] !== 'granted') throw new Refusal(...(off as [string, object?]))
      return { ok: true, ...(await op.run(requestOf(input))) }
    },
  }
}
