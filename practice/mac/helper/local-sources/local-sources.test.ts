import { mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, it } from 'vitest'
import type { PermissionId, PermissionWord } from '../../../../src/platform/chromium/protocol.ts'
import type { JsonObject } from '../../../../src/shared/util/json.ts'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { createLocalSourceCommands } from '../commands/local-sources.ts'
import type { MacForHelper } from '../deps.ts'
import type { Sight } from '../sight.ts'
import { draftsIn, mailIndexPath, type PracticeMail, writeMails } from './mail-files.ts'
import { addMessages, type PracticeMessage } from './messages-database.ts'
import type { PracticeContact, PracticeEvent, PracticeNote, PracticeReminder } from './own-data.ts'

/**
 * What a test wants to differ from the ordinary Mac. Partial rows are completed by `setUp`, so a
 * test names just the fields it is about.
 */
interface World {
  /**
   * Gets the ids e0, e1 and so on by position, which the expectations use to tell the events
   * apart.
   */
  events?: Partial<PracticeEvent>[]
  reminders?: PracticeReminder[]
  contacts?: PracticeContact[]
  /**
   * Gets the ids n0, n1 and so on by position.
   */
  notes?: Partial<PracticeNote>[]
  /**
   * Left out, no messages database is written at all, and that is not the same as an empty list.
   */
  messages?: PracticeMessage[]
  /**
   * Left out, no mail files are written, which is how the tests of missing access get a Mac
   * without readable mail.
   */
  mails?: Partial<PracticeMail>[]
  /**
   * Merged over a Mac where everything is granted, so a test lists only the permissions that are
   * not.
   */
  permissions?: Partial<Record<PermissionId, PermissionWord>>
  /** What the person answers when the system asks. */
  answer?: PermissionWord
  systemVersion?: string
  /**
   * Names of the apps that are open at the start. An empty list makes an op open the app it needs.
   */
  running?: string[]
}

/** The helper's ops on the sources of a Mac with this data. */
async function setUp(world: World = {}) {
  // The default list is built anew at each call, which matters because `openApp` below adds to
  // `running`.
  const { answer = 'granted', systemVersion = '15.5', running = ['Notes', 'Messages'] } = world
  const home = tempFolder()
  // This object changes during a test: `askPermission` writes the answer into it, and later ops
  // see the new state.
  const permissions = {
    ...{ calendar: 'granted', reminders: 'granted', contacts: 'granted', automation: 'granted' },
    ...world.permissions,
  } as Record<PermissionId, PermissionWord>
  // These four files are written even for an empty world, so an op without data reads an empty
  // list and not a missing file. A default comes before the spread of the row, so what the test
  // gives wins. The default date of a note is its position plus one as the day of January: n0 is
  // from the 1st, n3 from the 4th, and so the later of two notes in a list is the newer one.
  const files = {
    'Calendars/events.json': JSON.stringify(
      (world.events ?? []).map((event, at) => ({ id: `e${at}`, title: `Event ${at}`, ...event })),
    ),
    'Contacts/contacts.json': JSON.stringify(world.contacts ?? []),
    'Reminders/items.jsonl': (world.reminders ?? []).map((row) => `${JSON.stringify(row)}\n`).join(''),
    'Notes/notes.json': JSON.stringify(
      (world.notes ?? []).map((note, at) => ({
        id: `n${at}`,
        modified: `2026-01-0${at + 1}T12:00:00Z`,
        ...note,
      })),
    ),
  }
  // The folders must exist before the files are written, as the temporary home starts without
  // them.
  for (const [file, text] of Object.entries(files)) {
    const path = join(home, 'Library', file)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, text)
  }
  // Only a world with messages gets a database. The test of sources that are off relies on this:
  // without one, `messages_recent` answers with `full_disk_access`.
  if (world.messages) await addMessages(home, world.messages)
  // Mails get ids from 1 and times one minute apart from 10:00 on 24 September 2026, as months
  // count from 0 here. The third mail of a list is thus from 10:02, unless the test sets `at`.
  if (world.mails)
    await writeMails(
      home,
      world.mails.map((mail, at) => ({
        id: at + 1,
        from: 'Ann Lee <ann@lee.example>',
        subject: `Mail ${at}`,
        at: new Date(2026, 8, 24, 10, at),
        text: `Text ${at}`,
        ...mail,
      })),
    )

  // Only real questions to the user land here, not requests for a permission that is already
  // decided.
  const asked: PermissionId[] = []
  const opened: string[] = []
  // Menu paths joined with " > ", such as "Playlists > Running".
  const commands: string[] = []
  // Just the part of the Mac these ops use; the cast hides that the rest is absent, so an op that
  // starts to use more of it fails here until it is added.
  const mac = {
    home,
    // Hands out a copy of the permissions, so a state that was read earlier doesn't change when an
    // answer comes in.
    state: () => ({ systemVersion, permissions: { ...permissions } }),
    // Like the system, asks once: a permission that is granted or denied is returned without a
    // question, and the first answer is kept for all later calls.
    async askPermission(id: PermissionId) {
      if (permissions[id] !== 'not-determined') return permissions[id]
      asked.push(id)
      permissions[id] = answer
      return answer
    },
    screen: {
      // Answers each screen call by its name; one without a case of its own gets an empty list.
      async call(name: string, app: { name: string; path: string[] }) {
        // `push` returns the new length, so the comparison records the command and answers true in
        // one step.
        if (name === 'runCommand') return commands.push(app.path.join(' > ')) > 0
        if (name !== 'openApp') return []
        opened.push(app.name)
        // Without this, an op that waits for the app it opened would not see it among the running
        // ones.
        running.push(app.name)
        return true
      },
    },
  } as unknown as MacForHelper
  // Reads `running` at each call, so an app opened in the middle of an op shows up in the next
  // look.
  const sight = { apps: async () => running.map((name) => ({ name })) } as Sight
  const { localsource } = createLocalSourceCommands(mac, sight)
  return {
    home,
    asked,
    opened,
    commands,
    // Sends the input as JSON text, the way the command takes it, so a value that JSON drops, such
    // as undefined, doesn't reach the op.
    async run(op: string, input: object = {}): Promise<JsonObject> {
      // Nothing keeps the controller, so the signal never aborts.
      const { signal } = new AbortController()
      try {
        return (await localsource!({ args: [op], input: JSON.stringify(input), signal })) as JsonObject
      } catch (error) {
        // The message of the error is its code, such as `not_found`, and `facts` holds the fields
        // that go with it, such as `detail`. Spread last, they could also replace the code.
        const { message, facts } = error as Error & { facts?: object }
        return { ok: false, error: message, ...facts }
      }
    },
  }
}

/**
 * Builds an event in September 2026 from the day on: "24T09:00" is a time, and "24" alone is a
 * day, as events that last whole days have it.
 */
const timed = (start: string, end: string, more: Partial<PracticeEvent> = {}) => ({
  start: `2026-09-${start}`,
  end: `2026-09-${end}`,
  ...more,
})

// In the first case the events of the 24th at 08:00 and 15:00 fill the limit of 2, although the
// one of the 26th is stored first; cutting before sorting would lose one. An event of whole days
// ends on its last day, the 25th, and a range that ends at midnight of the 26th leaves that day
// out. The weekly event of the 1st falls on the 1st, 8th, 15th, 22nd and 29th, and a range from
// the 14th keeps the last three.
it.each<[string, Partial<PracticeEvent>[], object, object]>([
  [
    'the earliest first, before the limit cuts them',
    [timed('26T09:00', '26T10:00'), timed('24T15:00', '24T16:00'), timed('24T08:00', '24T09:00')],
    { start: '2026-09-24', end: '2026-09-26', limit: 2 },
    {
      truncated: true,
      events: [
        { id: 'e2', start: '2026-09-24T08:00:00', end: '2026-09-24T09:00:00' },
        { id: 'e1', start: '2026-09-24T15:00:00' },
      ],
    },
  ],
  [
    'with the last day of what lasts whole days',
    [timed('24', '25', { all_day: true }), timed('26', '26', { all_day: true })],
    { start: '2026-09-24T00:00', end: '2026-09-26T00:00' },
    { truncated: false, events: [{ start: '2026-09-24', end: '2026-09-25', all_day: true }] },
  ],
  [
    'each repeat by itself',
    [timed('01T09:30', '01T09:45', { repeats: 'weekly' })],
    { start: '2026-09-14T10:00:00.000Z', end: '2026-09-30' },
    {
      events: [
        { id: 'e0', start: '2026-09-15T09:30:00', recurring: true },
        { start: '2026-09-22T09:30:00' },
        { start: '2026-09-29T09:30:00' },
      ],
    },
  ],
  [
    'with its guests, its link and the answer of the user',
    [
      timed('24T09:00', '24T10:00', {
        my_status: 'declined',
        availability: 'free',
        status: 'cancelled',
        attendees: [
          'Mara Lindqvist',
          { name: 'ben@ferries.example', status: 'pending' },
          { name: 'Kim Reyes', status: 'declined' },
          { name: 'Harbour room', isRoom: true },
        ],
        url: 'https://meet.google.com/abc',
        location: 'Harbour\nPier 2, Larkspur',
        notes: 'Bring the plan',
      }),
    ],
    { start: '2026-09-24', end: '2026-09-24' },
    {
      events: [
        {
          my_status: 'declined',
          availability: 'free',
          status: 'cancelled',
          attendees: ['Mara Lindqvist', 'ben@ferries.example'],
          declined_by: ['Kim Reyes'],
          unanswered_by: ['ben@ferries.example'],
          url: 'https://meet.google.com/abc',
          location: 'Harbour, Pier 2, Larkspur',
          notes: 'Bring the plan',
        },
      ],
    },
  ],
  [
    'of more than four years',
    [
      { start: '2020-03-01T09:00', end: '2020-03-01T10:00' },
      { start: '2019-12-01', end: '2026-12-31', all_day: true },
      timed('24T09:00', '24T10:00'),
    ],
    { start: '2020-01-01', end: '2026-12-31' },
    { events: [{ id: 'e1', end: '2026-12-31' }, { id: 'e0' }, { id: 'e2' }], truncated: false },
  ],
])('lists events %s', async (_how, events, range, expected) => {
  // The guests case also holds rules: a room is no guest, who declined moves to `declined_by`, who
  // hasn't answered stays a guest and is in `unanswered_by` too, and a line break in the location
  // becomes a comma.
  const { run } = await setUp({ events })
  // `toMatchObject` ignores extra fields of an event but wants lists of the same length, so an
  // event too many fails the test.
  expect(await run('calendar_list_events', range)).toMatchObject({ ok: true, ...expected })
})

// The answer must give the 25th as the last day on both sides of that version; otherwise the event
// would seem a day longer or shorter on an older Mac.
it('reads the last day of an event as before macOS 13, when it ended at the next midnight', async () => {
  const { run } = await setUp({ systemVersion: '12.7', events: [timed('24', '25', { all_day: true })] })
  const { events } = await run('calendar_list_events', { start: '2026-09-24', end: '2026-09-24' })
  expect(events).toMatchObject([{ start: '2026-09-24', end: '2026-09-25' }])
})

// Case and accents don't count, a plural finds the singular, and the words may lie in different
// fields: "CAFE mara" takes one from the location and one from a guest.
it.each([
  ['dentist', ['Dentist']],
  ['CAFE mara', ['Lunch']],
  ['the plan', ['Review']],
  ['dentists', ['Dentist']],
  ['plumber', []],
])('finds the events about "%s"', async (query, titles) => {
  const { run } = await setUp({
    events: [
      timed('24T09:00', '24T10:00', { title: 'Dentist' }),
      timed('24T12:00', '24T13:00', { title: 'Lunch', location: 'Café Larkspur', attendees: ['Mara'] }),
      timed('24T15:00', '24T16:00', { title: 'Review', notes: 'Bring the plan' }),
    ],
  })
  // The range covers all three events, so only the query decides what is found.
  const { events } = await run('calendar_search', { query, start: '2026-09-01', end: '2026-10-01' })
  expect((events as PracticeEvent[]).map(({ title }) => title)).toEqual(titles)
})

// Times are given to the minute and come back with seconds, while days stay days.
it.each<[object, object]>([
  [
    { title: 'Ferry', start: '2026-09-24T09:40', end: '2026-09-24T10:30', location: 'Pier 2' },
    { start: '2026-09-24T09:40:00', end: '2026-09-24T10:30:00', location: 'Pier 2' },
  ],
  [
    { title: 'Fair', start: '2026-09-24', end: '2026-09-25', all_day: true },
    { start: '2026-09-24', end: '2026-09-25', all_day: true },
  ],
])('adds the event %o', async (event, expected) => {
  const { run } = await setUp()
  // Without a calendar in the input, the event goes to "Home".
  expect(await run('calendar_create_event', event)).toMatchObject({ ok: true, created: { calendar: 'Home' } })
  // Reads the event back through another op, which shows that it was stored and not just echoed.
  const { events } = await run('calendar_list_events', { start: '2026-09-20', end: '2026-09-30' })
  expect(events).toMatchObject([expected])
})

// A reminder for a day counts from the start of that day, so the rent of the 25th stands before
// the call at 17:30 on the same day. A reminder without a due date comes last.
it('lists the open reminders, those that are due first, and a day without a time as a day', async () => {
  const { run } = await setUp({
    reminders: [
      { title: 'Buy stamps' },
      { title: 'Call Mara', due: '2026-09-25T17:30:00', list: 'Family' },
      { title: 'Pay the rent', due: '2026-09-25' },
      { title: 'Water the ferns', due: '2026-09-20', completed: '2026-09-20T18:00' },
      { title: 'Order the tiles', due: '2026-09-01', completed: '2026-09-21T09:00' },
    ],
  })
  const titles = async (input: object) =>
    ((await run('reminders_list', input)).reminders as PracticeReminder[]).map(({ title }) => title)
  // The two completed reminders must be missing here. One without a list is in "Reminders".
  expect(await run('reminders_list')).toMatchObject({
    reminders: [
      { title: 'Pay the rent', due: '2026-09-25', list: 'Reminders' },
      { title: 'Call Mara', due: '2026-09-25T17:30:00', list: 'Family' },
      { title: 'Buy stamps' },
    ],
  })
  // Noon of the 25th lies after the start of that day but before 17:30, so only the rent is due by
  // then.
  expect(await titles({ due_before: '2026-09-25T12:00' })).toEqual(['Pay the rent'])
  // The name of a list is found without regard to case.
  expect(await titles({ list: 'family' })).toEqual(['Call Mara'])
  // Completed ones come with the latest completed first: the tiles of the 21st before the ferns of
  // the 20th. The limit of 1 cuts the ferns, hence `truncated`.
  expect(await run('reminders_list', { completed: true, limit: 1 })).toMatchObject({
    reminders: [{ title: 'Order the tiles', completed: '2026-09-21T09:00:00' }],
    truncated: true,
  })
})

// The file itself is read here, since the alarm is what makes the two kinds of reminder differ.
it('adds a reminder that rings at its time, and one for a day', async () => {
  const { run, home } = await setUp()
  await run('reminders_create', { title: 'Call Mara', due: '2026-09-25T17:30:00' })
  expect(await run('reminders_create', { title: 'Pay the rent', due: '2026-09-25' })).toMatchObject({
    created: { list: 'Reminders' },
  })
  const { readFileSync } = await import('node:fs')
  // One JSON object per line; the trim takes away the last line break, which would otherwise give
  // an empty row that can't be parsed.
  const rows = readFileSync(join(home, 'Library/Reminders/items.jsonl'), 'utf8').trim().split('\n')
  // The exact comparison proves that the reminder for a day got no alarm.
  expect(rows.map((row) => JSON.parse(row))).toEqual([
    { title: 'Call Mara', due: '2026-09-25T17:30:00', alarm: '2026-09-25T17:30:00', list: 'Reminders' },
    { title: 'Pay the rent', due: '2026-09-25', list: 'Reminders' },
  ])
})

/**
 * Chosen for near misses: "Joanna" contains "anna", two entries have a company and no name, one
 * name has a curly apostrophe, and a birthday lacks its year.
 */
const CONTACTS: PracticeContact[] = [
  { name: 'Joanna Reyes' },
  {
    name: 'Anna Åkesson',
    nickname: 'Landlady',
    phones: [{ label: 'mobile', value: '07700 900321' }, { value: '020 7946 0958' }],
    emails: [{ label: 'home', value: 'anna@example.com' }],
    addresses: [{ label: 'home', value: '7 Quay Road, Larkspur' }],
    birthday: '--03-05',
  },
  { company: 'Miller’s Garage' },
  { company: 'Harbour Ferries', phones: [{ value: '020 7946 0001' }] },
]

// A word must match from its start, so "anna" doesn't find Joanna. The order of words, accents,
// case and the kind of apostrophe don't matter, and a number with a country code finds the one
// stored with a leading 0.
it.each([
  ['anna', ['Anna Åkesson']],
  ['akesson anna', ['Anna Åkesson']],
  ['landlady', ['Anna Åkesson']],
  ['harbour', ['Harbour Ferries']],
  ['+44 7700 900321', ['Anna Åkesson']],
  ['Anna@example.com', ['Anna Åkesson']],
  ["Miller's garage", ['Miller’s Garage']],
  ['Millers garage', ['Miller’s Garage']],
  ['zed', []],
])('finds the contacts for "%s"', async (query, names) => {
  const { run } = await setUp({ contacts: CONTACTS })
  const { contacts } = await run('contacts_search', { query })
  // A contact without a name of its own is listed under its company.
  expect((contacts as PracticeContact[]).map(({ name }) => name)).toEqual(names)
})

it('tells what a contact has, also without a label and without a year of birth', async () => {
  const { run } = await setUp({ contacts: CONTACTS })
  // Compared exactly: the phone without a label must come back without the key, not with an empty
  // one, and only the first phone is marked as mobile.
  expect((await run('contacts_search', { query: 'anna' })).contacts).toEqual([
    {
      name: 'Anna Åkesson',
      nickname: 'Landlady',
      phones: [{ label: 'mobile', value: '07700 900321', mobile: true }, { value: '020 7946 0958' }],
      emails: [{ label: 'home', value: 'anna@example.com' }],
      addresses: [{ label: 'home', value: '7 Quay Road, Larkspur' }],
      birthday: '--03-05',
    },
  ])
})

/**
 * Has one note for each special state: locked, deleted, with a picture, with a list, and locked
 * but open at the moment. By position they are n0 to n6, with n6 the newest.
 */
const NOTES: Partial<PracticeNote>[] = [
  { title: 'Garden', text: 'Garden\nPlant the beans & peas' },
  { title: 'Bank', text: 'Bank\nThe code is 4711', locked: true },
  { title: 'Old garden', text: 'Old garden', folder: 'Recently Deleted' },
  { title: 'Beans', text: 'Beans\nA recipe' },
  { title: 'Plan', text: 'Plan', body: '<div>Plan</div><div><img src="data:"></div>' },
  { title: 'Packing', text: 'Packing\nSocks', body: '<div>Packing</div><ul><li>Socks</li></ul>' },
  { title: 'Diary', text: 'Diary\nA quiet day', locked: true, isOpen: true },
]

// All words of the query must be in the same note, so "plans recipes" finds none although each
// word has a note. The locked note is found by its title, and the deleted "Old garden" is never in
// the results.
it.each([
  ['beans', ['Beans', 'Garden']],
  ['garden peas', ['Garden']],
  ['beans & peas', ['Garden']],
  // A word of the markup.
  ['div', []],
  ['bank', ['Bank']],
  ['plans recipes', []],
  ['plans', ['Plan']],
  ['gardens', ['Garden']],
  // In "plant" only by chance.
  ['ant', []],
  ['pea', ['Garden']],
])('finds the notes about "%s", the newest first', async (query, titles) => {
  const { run } = await setUp({ notes: NOTES })
  const { notes } = await run('notes_search', { query })
  expect((notes as PracticeNote[]).map(({ title }) => title)).toEqual(titles)
})

// The minutes run over into hours, so Note 599 is from 09:59 and the newest of its kind. "Herbs"
// is stored last, so finding it means getting through the 600 others.
it.each([
  ['latin', { notes: [{ title: 'Herbs' }], truncated: false }],
  ['lorem', { notes: [{ title: 'Note 599' }, { title: 'Note 598' }], truncated: true }],
])('finds "%s" among hundreds of notes before its time is up', async (query, expected) => {
  const lorem = Array.from({ length: 600 }, (_, at) => ({
    title: `Note ${at}`,
    text: 'lorem',
    modified: new Date(2026, 0, 1, 0, at).toISOString(),
  }))
  const { run } = await setUp({ notes: [...lorem, { title: 'Herbs', text: 'Herbs\nTheir Latin names' }] })
  expect(await run('notes_search', { query, limit: 2 })).toMatchObject(expected)
})

it('reads, writes and extends notes, and leaves alone what it can’t read or would damage', async () => {
  const { run } = await setUp({ notes: NOTES })
  expect(await run('notes_read', { id: 'n0' })).toMatchObject({
    title: 'Garden',
    text: 'Garden\nPlant the beans & peas',
  })
  // A locked note is no failure: the answer is ok, with an empty text and a flag that tells why.
  expect(await run('notes_read', { id: 'n1' })).toMatchObject({ ok: true, locked: true, text: '' })
  // Unlocked in the app for now, so its text can be read and it counts as not locked.
  expect(await run('notes_read', { id: 'n6' })).toEqual({
    ok: true,
    title: 'Diary',
    text: 'Diary\nA quiet day',
    locked: false,
  })
  expect(await run('notes_read', { id: 'n9' })).toMatchObject({ ok: false, error: 'not_found' })
  // The "<" must survive the way into the markup of the note and back out as text.
  await run('notes_append', { id: 'n0', text: 'Peas < beans' })
  expect(await run('notes_read', { id: 'n0' })).toMatchObject({
    text: 'Garden\nPlant the beans & peas\nPeas < beans',
  })
  // Refused are the locked note, the one with a picture and the one with a list; the last two
  // would not survive being written anew.
  for (const id of ['n1', 'n4', 'n5'])
    expect(await run('notes_append', { id, text: 'more' })).toMatchObject({ ok: false, error: 'failed' })
  await run('notes_create', { title: 'Ferry', body: 'At 9:40\nPier 2', folder: 'Trips' })
  // A folder that doesn't exist is reported, not replaced by another one.
  expect(await run('notes_create', { title: 'Ferry', body: '', folder: 'Nowhere' })).toMatchObject({
    error: 'not_found',
  })
})

/**
 * The international form of the number that the contact below has as "07700 900123"; the tests
 * need both to mean the same person.
 */
const MARA = '+447700900123'
/**
 * A minute after 10:00 on 24 September 2026, local time.
 */
const at = (minute: number) => new Date(2026, 8, 24, 10, minute)
/**
 * The reaction, the deleted message and the one taken back must not be in any answer. The last
 * message belongs to two groups and must still be listed only once.
 */
const MESSAGES: PracticeMessage[] = [
  { with: MARA, at: at(1), text: 'The keys are under the blue pot', isAttributed: true },
  { with: MARA, at: at(2), text: 'Thanks', fromMe: true },
  { with: MARA, at: at(3), text: 'Loved “Thanks”', reaction: 2000 },
  { with: MARA, at: at(4), text: 'Wrong person', isDeleted: true },
  { with: MARA, at: at(5), text: 'Taken back', isTakenBack: true },
  { with: '+15550100199', at: at(6), text: 'x'.repeat(300), isAttributed: true },
  { with: MARA, at: at(7), text: 'See you all there 🌿', isAttributed: true, groups: ['Choir', 'Friends'] },
]

it('reads the messages with one person, wherever their text is', async () => {
  const { run } = await setUp({
    messages: MESSAGES,
    contacts: [{ name: 'Mara Lindqvist', phones: [{ value: '07700 900123' }] }, { name: 'Tom Haines' }],
  })
  // The newest first. The name comes from the contacts, and a message of the user has `to` in
  // place of a contact in `from`.
  const expected = [
    { from: 'Mara Lindqvist', text: 'See you all there 🌿', at: '2026-09-24T10:07:00', group: 'Choir' },
    { from: 'me', to: 'Mara Lindqvist', text: 'Thanks', at: '2026-09-24T10:02:00' },
    { from: 'Mara Lindqvist', text: 'The keys are under the blue pot', at: '2026-09-24T10:01:00' },
  ]
  // Name, international number and local number must lead to the same messages.
  for (const person of ['Mara', MARA, '07700 900123'])
    expect(await run('messages_recent', { person })).toMatchObject({ messages: expected, truncated: false })
  // Without a person, all conversations count. The second sender isn't in the contacts, so the
  // number stands for the name, and the long text comes whole.
  const { messages, truncated } = await run('messages_recent', { limit: 2 })
  expect(truncated).toBe(true)
  expect(messages).toMatchObject([
    { text: 'See you all there 🌿' },
    { from: '+15550100199', text: 'x'.repeat(300) },
  ])
  // The message of exactly 10:07 is included, so `since` is an inclusive bound.
  expect((await run('messages_recent', { since: '2026-09-24T10:07' })).messages).toHaveLength(1)
  // Nobody of that name, and somebody without a number.
  for (const person of ['Zed', 'Tom'])
    expect(await run('messages_recent', { person })).toMatchObject({ ok: false, error: 'not_found' })
})

// A name could mean the wrong person, and a sent message can't be undone by the helper, so only a
// number is taken.
it('sends a message to a number, and refuses to send one to a name', async () => {
  const { run } = await setUp({ messages: MESSAGES })
  expect(await run('messages_send', { to: '07700 900123', text: 'On my way' })).toMatchObject({ ok: true })
  // There are no contacts in this world, so the recipient is shown by number, in the form the
  // conversation has it.
  expect((await run('messages_recent', { limit: 1 })).messages).toMatchObject([
    { from: 'me', to: MARA, text: 'On my way' },
  ])
  expect(await run('messages_send', { to: 'Mara', text: 'Hi' })).toMatchObject({
    ok: false,
    error: 'bad_input',
  })
})

// Names are looked up in the contacts, numbers are not, so a denied permission stops only the
// first kind of request.
it('needs the contacts only for a name', async () => {
  const { run } = await setUp({ messages: MESSAGES, permissions: { contacts: 'denied' } })
  expect(await run('messages_recent', { person: 'Mara' })).toEqual({ ok: false, error: 'contacts_off' })
  expect((await run('messages_recent', { person: MARA })).messages).toMatchObject([{ from: MARA }, {}, {}])
})

// A refused permission and an undecided one give different details, such as `notes` and
// `notes_unconfirmed`, so the caller can tell whether asking would still help. Messages fail here
// with all permissions granted, because no database was written.
it.each<[string, object, string, object]>([
  ['calendar', { calendar: 'denied' }, 'calendar_search', { error: 'calendar_off' }],
  ['reminders', { reminders: 'not-determined' }, 'reminders_list', { error: 'reminders_off' }],
  ['contacts', { contacts: 'denied' }, 'contacts_search', { error: 'contacts_off' }],
  ['notes', { automation: 'denied' }, 'notes_search', { error: 'access_off', detail: 'notes' }],
  [
    'notes',
    { automation: 'not-determined' },
    'notes_search',
    { error: 'access_off', detail: 'notes_unconfirmed' },
  ],
  ['messages', {}, 'messages_recent', { error: 'access_off', detail: 'full_disk_access' }],
  ['mails', { automation: 'denied' }, 'mail_search', { error: 'access_off', detail: 'mail' }],
  [
    'mails',
    { automation: 'not-determined' },
    'mail_search',
    { error: 'access_off', detail: 'mail_unconfirmed' },
  ],
  ['songs', { automation: 'denied' }, 'music_play', { error: 'access_off', detail: 'music' }],
])('says that the %s are off, and asks nothing', async (_source, permissions, op, expected) => {
  const { run, asked } = await setUp({ permissions })
  // Each op gets a query, also those that don't need one. The exact comparison shows that nothing
  // but the error and its detail comes back.
  expect(await run(op, { query: 'x' })).toEqual({ ok: false, ...expected })
  expect(asked).toEqual([])
})

it.each(['13.6', '15.5'])(
  'asks for what a source needs only when it is requested, on macOS %s',
  async (systemVersion) => {
    // Contacts stay out of this list and so keep their default, `granted`.
    const undecided = {
      calendar: 'not-determined',
      reminders: 'not-determined',
      automation: 'not-determined',
    } as const
    const { run, asked, opened } = await setUp({ systemVersion, permissions: undecided, running: [] })
    // The state before any question. Notes and Music are not running, and their access is
    // `unknown` instead of being found out by opening them.
    const access = {
      contacts: 'granted',
      notes: 'unknown',
      messages: 'not-determined',
      mail: 'not-determined',
      music: 'unknown',
      spotify: 'not_installed',
      full_disk_access: 'denied',
    }
    expect(await run('access')).toEqual({
      ok: true,
      ...access,
      calendar: 'not-determined',
      reminders: 'not-determined',
    })
    // Reading the state must have no effect the user could notice: no question and no opened app.
    expect([asked, opened]).toEqual([[], []])
    expect(await run('request', { source: 'events' })).toMatchObject({ calendar: 'granted' })
    expect(asked).toEqual(['calendar'])
    // "events" asked for the calendar alone, while "calendar" covers the reminders too. The
    // calendar is decided by now, so only the reminders are asked for.
    expect(await run('request', { source: 'calendar' })).toMatchObject({ reminders: 'granted' })
    expect(await run('request', { source: 'notes' })).toMatchObject({ notes: 'granted' })
    // Notes already led to the question about automation, so Music is opened without another one.
    expect(await run('request', { source: 'music' })).toMatchObject({ music: 'granted' })
    // The order shows that each permission was asked for once, at the request that needed it.
    expect([asked, opened]).toEqual([
      ['calendar', 'reminders', 'automation'],
      ['Notes', 'Music'],
    ])
  },
)

const BANK = 'Larkspur Bank <cards@larkspur-bank.example>'
/**
 * By position the mails are from 10:00 to 10:05, so their ids don't follow their times: 42 is
 * newer than 8632. An op that sorted by id would give the wrong order.
 */
const MAILS: Partial<PracticeMail>[] = [
  { id: 8632, from: BANK, subject: 'Your statement', mailbox: 'Money/Bank & tax', isRead: true },
  { id: 42, from: 'José Núñez <jose@nunez.example>', subject: 'Re: Café', file: 'partial' },
  {
    id: 106_847,
    from: BANK,
    subject: 'Your card',
    html: '<p>It comes on <b>Friday</b> &amp; has no PIN.</p>',
  },
  { id: 106_848, from: BANK, subject: 'Deleted', isDeleted: true },
  { id: 106_849, from: 'Prize <win@prize.example>', subject: 'Your bank card', mailbox: 'Junk' },
  { id: 106_850, subject: 'Archived', mailbox: 'Archive', file: 'none', text: 'Only on the server' },
]

// A query also looks at the sender: "cards" finds the statement through the address of the bank.
// `from` looks at the sender only, and `since` includes the mail of exactly 10:04. The deleted
// mail 106848 is in no result.
it.each<[object, number[]]>([
  [{}, [106_850, 106_849, 106_847, 42, 8632]],
  [{ limit: 1 }, [106_850]],
  [{ query: 'bank' }, [106_849, 106_847, 8632]],
  [{ query: 'cards', from: 'larkspur bank' }, [106_847, 8632]],
  [{ query: 'cafe', from: 'jose' }, [42]],
  [{ from: 'cards@larkspur-bank.example', unread: true }, [106_847]],
  [{ since: '2026-09-24T10:04' }, [106_850, 106_849]],
  [{ query: 'ferry' }, []],
])('finds mails by %o, the newest first', async (input, ids) => {
  // Control of Mail is denied, which shows that a search gets by on the files alone.
  const { run, asked } = await setUp({ mails: MAILS, permissions: { automation: 'denied' } })
  const { mails, not_searched } = await run('mail_search', input)
  expect((mails as { id: string }[]).map(({ id }) => Number(id))).toEqual(ids)
  // The note on what was not searched comes with each query, even when nothing is found, and is
  // left out when only filters are given.
  expect(Boolean(not_searched)).toBe('query' in input)
  expect(asked).toEqual([])
})

it('names the mailbox of a mail, and reads its text from its file or through Mail', async () => {
  const { run } = await setUp({ mails: MAILS })
  // The mail from "Prize" has "bank" in its subject but not in its sender, so it is missing.
  // `unread` is present only where it is true.
  expect((await run('mail_search', { from: 'bank' })).mails).toEqual([
    {
      id: '106847',
      from: BANK,
      subject: 'Your card',
      at: '2026-09-24T10:02:00',
      mailbox: 'INBOX',
      unread: true,
    },
    {
      id: '8632',
      from: BANK,
      subject: 'Your statement',
      at: '2026-09-24T10:00:00',
      mailbox: 'Money/Bank & tax',
    },
  ])
  // Each id stands for another way to the text: a whole file, a partial one, one with HTML that
  // becomes Markdown, and none, where Mail has to give it.
  const texts = {
    8632: 'Text 0',
    42: 'Text 1',
    106847: 'It comes on **Friday** & has no PIN.',
    106850: 'Only on the server',
  }
  // `Object.entries` turns the numeric keys into strings, the form in which the ids are given and
  // taken.
  for (const [id, text] of Object.entries(texts))
    expect(await run('mail_read', { id })).toMatchObject({ text })
  expect(await run('mail_read', { id: '106847' })).toMatchObject({
    from: BANK,
    subject: 'Your card',
    at: '2026-09-24T10:02:00',
    to: ['Robin <robin@larkspur.example>'],
  })
  expect(await run('mail_read', { id: '7' })).toMatchObject({ ok: false, error: 'not_found' })
})

// Reading files and controlling Mail are separate rights. Most mails need the first alone; a mail
// without a file needs the second.
it.each([
  ['granted', { text: 'Only on the server' }],
  ['denied', { error: 'access_off', detail: 'mail' }],
] as const)(
  'asks for the control of Mail where it can read the files, and with %s reads a mail without a file as %o',
  async (answer, expected) => {
    const { run, asked } = await setUp({
      mails: MAILS,
      permissions: { automation: 'not-determined' },
      answer,
    })
    // The files can be read, yet the access counts as undecided as long as the question about Mail
    // is open.
    expect(await run('access')).toMatchObject({ mail: 'not-determined' })
    expect(await run('mail_read', { id: '106850' })).toMatchObject({ detail: 'mail_unconfirmed' })
    expect(asked).toEqual([])
    // `granted` also after a refusal, because the files still let the helper search and read.
    expect(await run('request', { source: 'mail' })).toMatchObject({ mail: 'granted' })
    expect(asked).toEqual(['automation'])
    expect(await run('mail_read', { id: '106850' })).toMatchObject(expected)
    // This mail has a file, so the answer about Mail makes no difference to it.
    expect(await run('mail_read', { id: '42' })).toMatchObject({ text: 'Text 1' })
  },
)

it('reads only a small inbox without Full Disk Access', async () => {
  // Moves the index away after the setup, so the helper finds none at its place and has to go
  // through Mail.
  const withoutIndex = async (mails: Partial<PracticeMail>[]) => {
    const mac = await setUp({ mails })
    renameSync(mailIndexPath(mac.home), join(mac.home, 'index'))
    return mac
  }
  const { run } = await withoutIndex(MAILS)
  expect(await run('access')).toMatchObject({ mail: 'granted', full_disk_access: 'denied' })
  // "Your bank card" fits the query too but lies in Junk, and only the inbox is searched on this
  // way; `searched` tells the caller so.
  expect(await run('mail_search', { query: 'card' })).toMatchObject({
    mails: [{ id: '106847', from: BANK, at: '2026-09-24T10:02:00', unread: true }],
    searched: 'only the newest mails of the inbox',
  })
  expect(await run('mail_read', { id: '42' })).toMatchObject({ subject: 'Re: Café', text: 'Text 1' })
  // The op refuses 1001 mails with an explanation, and doesn't pass off a part of them as the
  // whole.
  const large = await withoutIndex(Array.from({ length: 1001 }, () => ({ file: 'none' })))
  expect(await large.run('mail_search')).toEqual({
    ok: false,
    error: 'failed',
    detail:
      'the inbox is too large to read without Full Disk Access. Allow that for Jarn in System Settings, then quit and reopen Jarn',
  })
  // The inbox lists the second account after all mails of the first.
  const old = Array.from({ length: 60 }, () => ({ at: new Date(2026, 7, 1) }))
  // Mail 61 is the second newest but stands last in that list, behind 60 old ones and mail 62.
  // Taking only the top of the list would miss it.
  const { run: search } = await withoutIndex([...old, { from: BANK, isOther: true }, {}])
  const { mails } = await search('mail_search', { limit: 3 })
  // The 60 old mails share one time, so any of them may come third.
  expect((mails as { id: string }[]).map(({ id }) => id)).toEqual(['62', '61', expect.any(String)])
})

it('opens a draft with its texts whole, and leaves an unknown address to the user', async () => {
  const { run, home } = await setUp()
  // Has characters with a meaning of their own in web addresses, and both line breaks and an
  // emoji, which get lost or changed when a text is encoded wrongly.
  const body = 'Hi Tom & Mara,\n1 + 1 = 2? 100 % – ☕\n'
  const to = ['tom+work@haines.example', 'mara@lindqvist.example']
  await run('mail_create_draft', { to, subject: 'Late?', body })
  // "Tom" is no address. The draft is still opened, and `user_fills_in` names who is missing.
  expect(await run('mail_create_draft', { to: ['Tom'], subject: 'Late', body: 'See you' })).toMatchObject({
    ok: true,
    user_fills_in: ['Tom'],
  })
  // Line breaks arrive as CR LF, the recipients joined with a comma, and the plus sign of the
  // first address unchanged. The second draft has nobody in `to`.
  expect(draftsIn(home)).toEqual([
    { to: to.join(), subject: 'Late?', body: body.replaceAll('\n', '\r\n') },
    { to: '', subject: 'Late', body: 'See you' },
  ])
})

// A playlist with exactly the wanted name comes before one that merely contains it, so "running"
// and "run" choose "Running" over "Running Hits". A song may be named along with its artist, and
// `kind` keeps the search to one sort.
it.each<[object, string, object]>([
  [{ query: 'running' }, 'Playlists > Running', { playing: 'Running', track: 'Night Ferry' }],
  [{ query: 'night ferry' }, 'Songs > Night Ferry', { artist: 'Northbound' }],
  [{ query: 'paper boats mira vale' }, 'Songs > Paper Boats', { playing: 'Paper Boats' }],
  [{ query: 'sundays', kind: 'playlist' }, 'Playlists > Sunday', { playing: 'Sunday' }],
  // The others were added from Apple Music.
  [{ query: 'focus' }, 'Playlists > Pure Focus', { playing: 'Pure Focus' }],
  [{ query: 'running hits' }, 'Playlists > Running Hits', { playing: 'Running Hits' }],
  [{ query: 'run' }, 'Playlists > Running', { playing: 'Running' }],
  [{ query: 'running', kind: 'song' }, '', { error: 'not_found' }],
  [
    { query: 'distant shore' },
    'Controls > Play',
    { error: 'failed', detail: '"Distant Shore" did not start' },
  ],
])('plays %o of the library', async (input, command, expected) => {
  const { run, commands } = await setUp({ running: ['Music'] })
  expect(await run('music_play', input)).toMatchObject(expected)
  // When nothing was found no command ran, which the empty string stands for. For "Distant Shore"
  // the last command is Play, and the song still counts as failed because it didn't start.
  expect(commands.at(-1) ?? '').toBe(command)
})

// Only the name that was asked for is known then, so the exact comparison allows no track or
// artist.
it('says that a song plays where the system can’t describe it', async () => {
  const { run } = await setUp({ running: ['Music'], systemVersion: '26.0' })
  expect(await run('music_play', { query: 'low tide' })).toEqual({ ok: true, playing: 'Low Tide' })
})

// Without `by` the way is by car: 20 minutes, against 30 by transit. The detail tells an unknown
// address from two known places with no way between them.
it.each<[object, object]>([
  [
    { to: 'the airport', by: 'transit' },
    { from: '7 Quay Road, Larkspur', to: 'Larkspur Airport, Airport Way 1, Larkspur', minutes: 30, km: 15 },
  ],
  [{ to: 'the airport' }, { by: 'car', minutes: 20 }],
  [{ to: '9 Nowhere Lane' }, { error: 'not_found', detail: '9 Nowhere Lane' }],
  [{ to: 'lighthouse' }, { error: 'not_found', detail: 'no way between these places' }],
])('tells how long the way %o takes', async (input, expected) => {
  const { run, asked } = await setUp({ permissions: { automation: 'not-determined' } })
  // The input is spread last, so a case could also replace the start.
  expect(await run('maps_travel_time', { from: '7 Quay Road', ...input })).toMatchObject(expected)
  // Maps need no permission, so the undecided one must stay undecided.
  expect(asked).toEqual([])
})

it('finds a place near another', async () => {
  const { run } = await setUp()
  // The exact list shows that `near` keeps the search to the one pharmacy on that road.
  expect((await run('maps_search', { query: 'pharmacy', near: 'Quay Road' })).places).toEqual([
    { name: 'Harbour Pharmacy', address: '21 Quay Road, Larkspur', phone: '+44 20 7946 0301' },
  ])
  expect(await run('maps_search', { query: 'volcano' })).toMatchObject({ error: 'not_found' })
})

it('opens Notes behind the other windows to read it', async () => {
  const { run, opened } = await setUp({ notes: NOTES, running: [] })
  // The deleted "Old garden" has the word too and must not appear.
  expect(await run('notes_search', { query: 'garden' })).toMatchObject({ notes: [{ title: 'Garden' }] })
  expect(opened).toEqual(['Notes'])
})

// Covers what the ops check before they act: dates that can't be read, an end before its start, a
// calendar that can't be changed or doesn't exist, a draft with neither subject nor body or with
// one that is too long, a way without a start, and an unknown op.
it.each<[string, object, string]>([
  ['calendar_list_events', { start: 'soon', end: '2026-09-24' }, 'bad_input'],
  [
    'calendar_create_event',
    { title: 'Fair', start: '2026-09-24T10:00', end: '2026-09-24T09:00' },
    'bad_input',
  ],
  [
    'calendar_create_event',
    { title: 'Fair', start: '2026-09-24T10:00', end: '2026-09-24T11:00', calendar: 'Birthdays' },
    'read_only',
  ],
  [
    'calendar_create_event',
    { title: 'Fair', start: '2026-09-24T10:00', end: '2026-09-24T11:00', calendar: 'Work' },
    'not_found',
  ],
  ['reminders_create', { title: 'Call', due: 'soon' }, 'bad_input'],
  ['reminders_create', { title: 'Call', list: 'Work' }, 'not_found'],
  ['mail_read', { id: 'first' }, 'bad_input'],
  ['mail_create_draft', { to: ['tom@haines.example'] }, 'bad_input'],
  ['mail_create_draft', { subject: 'Long', body: 'x'.repeat(8000) }, 'bad_input'],
  ['maps_travel_time', { to: 'the airport' }, 'bad_input'],
  ['dance', {}, 'bad_input'],
])('refuses %s with %o', async (op, input, error) => {
  const { run } = await setUp()
  // Compares the code only; an answer may carry a detail as well.
  expect(await run(op, input)).toMatchObject({ ok: false, error })
})
