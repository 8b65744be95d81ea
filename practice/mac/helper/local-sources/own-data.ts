import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'

export interface PracticeEvent {
  id: string
  title: string
  /** Local time without an offset, or a date for an event that lasts whole days. */
  start: string
  end: string
  all_day?: boolean
  location?: string
  notes?: string
  attendees?: string[]
  my_status?: string
}

const pad = (value: number) => String(value).padStart(2, '0')

/** "2026-09-24", `days` from now. */
function dayFrom(days: number): string {
  const now = new Date()
  const date = new Date(now.getFullYear(), now.getMonth(), now.getDate() + days)
  return `${date.getFullYear()}-${pad(date.getMonth() + 1)}-${pad(date.getDate())}`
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

const firstContacts = () => [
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
  { name: 'Ada Okafor', nickname: 'Landlord', phones: [{ label: 'home', value: '+44 7700 900321' }] },
]

const firstMessages = () => [
  { person: 'Mara Lindqvist', at: `${dayFrom(-1)}T20:14`, text: 'The keys are under the blue pot' },
  { person: 'Ben Okafor', at: `${dayFrom(-2)}T09:02`, text: 'Ferry leaves at ten' },
]

/** The user's data, as files that a test may write itself. The first read fills them. */
export function createOwnData(home: string) {
  async function load<Row>(file: string, first: () => Row[]): Promise<Row[]> {
    const path = join(home, 'Library', file)
    const kept = await readFile(path, 'utf8').catch(() => '')
    if (kept) return JSON.parse(kept)
    const rows = first()
    await mkdir(dirname(path), { recursive: true })
    await writeFile(path, JSON.stringify(rows, null, 2))
    return rows
  }

  const events = () => load('Calendars/events.json', firstEvents)

  return {
    events,
    async addEvent(event: PracticeEvent): Promise<void> {
      const rows = [...(await events()), event]
      await writeFile(join(home, 'Library/Calendars/events.json'), JSON.stringify(rows, null, 2))
    },
    contacts: () => load<object>('Contacts/contacts.json', firstContacts),
    messages: () => load('Messages/messages.json', firstMessages),
    async reminders(): Promise<{ title: string; due?: string }[]> {
      const lines = await readFile(join(home, 'Library/Reminders/items.jsonl'), 'utf8').catch(() => '')
      return lines.split('\n').flatMap((line) => (line ? JSON.parse(line) : []))
    },
  }
}
