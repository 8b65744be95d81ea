import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { MacForHelper } from '../deps.ts'
import { dayText } from './objective-c.ts'

export interface PracticeGuest {
  /** Or a mail address. */
  name: string
  status?: 'pending' | 'accepted' | 'declined' | 'tentative'
  isRoom?: boolean
}

export interface PracticeEvent {
  id: string
  title: string
  /** Local time without an offset, or a date for an event that lasts whole days. */
  start: string
  /** The last day of an event that lasts whole days. */
  end: string
  all_day?: boolean
  repeats?: 'daily' | 'weekly' | 'yearly'
  location?: string
  notes?: string
  url?: string
  /** A guest who is only named has accepted. */
  attendees?: (string | PracticeGuest)[]
  my_status?: 'accepted' | 'declined' | 'tentative'
  status?: 'confirmed' | 'cancelled'
  availability?: 'busy' | 'free'
  calendar?: string
}

export interface PracticeReminder {
  title: string
  /** A day, or a local time without an offset. */
  due?: string
  /** When it rings. */
  alarm?: string
  list?: string
  notes?: string
  /** When it was completed. */
  completed?: string
}

export interface Labelled {
  label?: string
  value: string
}

export interface PracticeContact {
  /** The given names come first. A company has none. */
  name?: string
  company?: string
  nickname?: string
  phones?: Labelled[]
  emails?: Labelled[]
  addresses?: Labelled[]
  /** "1988-03-05", or "--03-05" without the year. */
  birthday?: string
}

export interface PracticeNote {
  id: string
  title: string
  text: string
  modified: string
  folder?: string
  locked?: boolean
  /** The user has unlocked it for now. */
  isOpen?: boolean
  /** What a script reads of a note that isn't only text. */
  body?: string
}

/** "2026-09-24", `days` from now. */
function dayFrom(days: number): string {
  const now = new Date()
  return dayText(new Date(now.getFullYear(), now.getMonth(), now.getDate() + days))
}

const event = (days: number, from: string, to: string, title: string, more: Partial<PracticeEvent> = {}) => ({
  id: `${title} ${days}`,
  title,
  ...more,
  start: `${dayFrom(days)}T${from}`,
  end: `${dayFrom(days)}T${to}`,
})

const firstEvents = (): PracticeEvent[] => {
  const untilSaturday = (6 - new Date().getDay() + 7) % 7 || 7
  return [
    event(0, '09:30', '09:45', 'Standup', { notes: 'https://meet.google.com/abc-defg-hij' }),
    event(0, '12:30', '13:30', 'Lunch with Mara', {
      location: 'Café Larkspur',
      attendees: ['Mara Lindqvist'],
    }),
    event(0, '18:30', '20:00', 'Choir practice', { location: 'Town hall' }),
    event(1, '09:30', '09:45', 'Standup', { notes: 'https://meet.google.com/abc-defg-hij' }),
    event(1, '14:00', '15:00', 'Budget review', { attendees: ['Ben Okafor', 'Kim Reyes'] }),
    event(3, '15:15', '16:00', 'Dentist appointment', { location: 'Harbour Street 4' }),
    {
      id: 'island',
      title: 'Trip to the island',
      start: dayFrom(untilSaturday),
      end: dayFrom(untilSaturday + 1),
      all_day: true,
    },
  ]
}

const firstContacts = (): PracticeContact[] => [
  {
    name: 'Mara Lindqvist',
    phones: [{ label: 'mobile', value: '+44 7700 900123' }],
    emails: [{ label: 'home', value: 'mara@lindqvist.example' }],
    addresses: [{ label: 'home', value: '7 Quay Road, Larkspur' }],
    birthday: '1988-03-05',
  },
  {
    name: 'Ben Okafor',
    company: 'Harbour Ferries',
    phones: [
      { label: 'mobile', value: '+44 7700 900456' },
      { label: 'work', value: '+44 20 7946 0958' },
    ],
    emails: [{ label: 'work', value: 'ben@harbour-ferries.example' }],
  },
  { name: 'Kim Reyes', phones: [{ label: 'mobile', value: '+44 7700 900789' }] },
  { name: 'Anna Berg', phones: [{ label: 'mobile', value: '+44 7700 900654' }] },
  { name: 'Tom Hale', addresses: [{ label: 'home', value: '12 Mill Lane, Larkspur' }] },
  { name: 'Ada Okafor', nickname: 'Landlord', phones: [{ label: 'home', value: '+44 7700 900321' }] },
]

export type OwnRows = Awaited<ReturnType<typeof readOwnData>>

/** The user's calendar, reminders, contacts and notes, as files that a test may write itself. The first read fills them. */
export async function readOwnData({ home, screen }: Pick<MacForHelper, 'home' | 'screen'>) {
  const pathOf = (file: string) => join(home, 'Library', file)

  async function save(file: string, text: string): Promise<void> {
    await mkdir(dirname(pathOf(file)), { recursive: true })
    await writeFile(pathOf(file), text)
  }
  async function load<Row>(file: string, first: () => Row[]): Promise<Row[]> {
    const kept = await readFile(pathOf(file), 'utf8').catch(() => '')
    if (kept) return JSON.parse(kept)
    const rows = first()
    await save(file, JSON.stringify(rows, null, 2))
    return rows
  }

  const reminderLines = await readFile(pathOf('Reminders/items.jsonl'), 'utf8').catch(() => '')
  const events = await load('Calendars/events.json', firstEvents)
  const notes = await load<PracticeNote>('Notes/notes.json', () => [])
  return {
    events,
    contacts: await load('Contacts/contacts.json', firstContacts),
    reminders: reminderLines
      .split('\n')
      .flatMap((line): PracticeReminder[] => (line ? [JSON.parse(line)] : [])),
    /** Those of the app Notes, and those that only the file has, such as locked ones. */
    notes: [...notes, ...(await screen.call('listNotes'))] as PracticeNote[],
    addEvent: (event: PracticeEvent) =>
      save('Calendars/events.json', JSON.stringify([...events, event], null, 2)),
    addReminder: (reminder: PracticeReminder) =>
      save('Reminders/items.jsonl', `${reminderLines}${JSON.stringify(reminder)}\n`),
    /** Adds a note, or replaces the text of the one with this id. */
    async writeNote(text: string, { id = '', folder = '' }: Partial<PracticeNote>) {
      const kept = notes.find((note) => note.id === id)
      if (!kept && !folder) return void (await screen.call('writeNote', { text, ...(id && { id }) }))
      const [title = ''] = text.split('\n')
      const note = {
        id: crypto.randomUUID(),
        folder,
        ...kept,
        title,
        text,
        modified: new Date().toISOString(),
      }
      await save('Notes/notes.json', JSON.stringify([note, ...notes.filter((each) => each !== kept)]))
    },
  }
}
