/*
 * Runs the local answers from the text of an ask to the text of the reply, with a fake helper, a
 * fake file search and a fixed date. Most tests use the canned `REPLIES`; the others replace the
 * helper's behaviour for one case, and `beforeEach` puts the default back. Expected texts depend
 * on the date in `NOW`, and several tests pick events out of `EVENTS` by index, so a change to
 * either reaches many cases.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import type { ConnectorAskResult } from '../../../../shared/connectors/asks.ts'
import type { FileFindResult } from '../../../../shared/connectors/file-find.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import type { LocalHelper, LocalReply } from '../helper.ts'
import { createLocalAnswers } from './answer-local-ask.ts'

/** A Monday. */
const NOW = new Date(2026, 11, 28, 10)

/**
 * The order is deliberately not by start: Party on January 7 comes before Island on January 2, so
 * answers in date order show that the code sorts. The end of an all-day event is its last day, so
 * the first Island covers January 2 and 3. Two tests further down slice out index 4, the declined
 * talk, and index 10, Planning, so new events belong at the end.
 */
const EVENTS = [
  { title: 'Standup', start: '2026-12-28T09:30', end: '2026-12-28T09:45' },
  { title: 'Lunch with Mara', start: '2026-12-28T12:30', end: '2026-12-28T13:30', location: 'Café Larkspur' },
  {
    title: 'Budget review',
    start: '2026-12-28T16:00',
    end: '2026-12-28T17:00',
    notes: 'https://meet.google.com/abc.',
  },
  {
    title: 'Dentist appointment',
    start: '2026-12-31T15:15',
    end: '2026-12-31T16:00',
    location: 'Harbour Street 4',
  },
  { title: 'Declined talk', start: '2026-12-29T15:00', end: '2026-12-29T16:00', my_status: 'declined' },
  { title: 'Party', start: '2027-01-07T21:00', end: '2027-01-08T02:00' },
  { title: 'Island', start: '2027-01-02', end: '2027-01-03', all_day: true },
  { title: 'Island', start: '2027-01-05', end: '2027-01-06', all_day: true },
  { title: 'Flight to Island', start: '2027-01-05T07:15', end: '2027-01-05T09:00' },
  { title: 'Dinner with Sam', start: '2027-01-05T19:00', end: '2027-01-05T20:30' },
  {
    title: 'Planning',
    start: '2027-02-09T10:00',
    end: '2027-02-09T11:00',
    attendees: ['Tom Haines'],
    declined_by: ['Kim Reyes'],
  },
  { title: 'Call Tokyo', start: '2027-01-05T21:30', end: '2027-01-05T22:00' },
  { title: 'Yoga', start: '2027-01-12T19:00', end: '2027-01-12T20:00' },
  { title: 'Yoga', start: '2027-01-19T19:00', end: '2027-01-19T20:00' },
]
const MARA = {
  name: 'Mara Lindqvist',
  phones: [{ label: 'Mobile', value: '+44 7700 900123' }],
  birthday: '1988-03-05',
}
/**
 * Both match "jose", with and without the accent, but only the first has a number, so that is the
 * one told.
 */
const JOSES = [{ name: 'José Cole', phones: [{ value: '1' }] }, { name: 'Jose Reyes' }]
/**
 * Benjamin comes first, yet "Ben" must pick Ben Okafor, whose first name matches in full. As he
 * has no birthday, asking for Ben's falls back instead of giving Benjamin's.
 */
const BENS = [
  { name: 'Benjamin Roth', phones: [{ value: '2' }], birthday: '1990-05-01' },
  { name: 'Ben Okafor', phones: [{ value: '3' }] },
]
/**
 * Replies are keyed by the helper's op. An op without an entry makes the fake helper reject, so a
 * read that a test didn't expect shows up as an error.
 */
const REPLIES: Record<string, (input: JsonObject) => JsonObject> = {
  // The requested range is ignored and every event comes back, so leaving out other days is up to
  // the code under test.
  calendar_list_events: () => ({ events: EVENTS }),
  // Matches anywhere in an event's values, attendees and decliners included, even inside a word.
  // The query isn't lowercased here, so it has to arrive in lower case.
  calendar_search: ({ query }) => ({
    events: EVENTS.filter((event) => Object.values(event).join(' ').toLowerCase().includes(String(query))),
  }),
  contacts_search: ({ query }) => ({
    contacts: { mara: [MARA], jose: JOSES, ben: BENS, benj: BENS.slice(0, 1) }[String(query)] ?? [],
  }),
  // Both words find the same note, though only "garden" is in its title. That separates asking for
  // the beans note, which falls back, from asking what was noted about beans, which is answered.
  notes_search: ({ query }) => ({
    notes: ['garden', 'beans'].includes(String(query)) ? [{ id: 'n', title: 'Garden ideas' }] : [],
  }),
  // The first line repeats the title, and the expected answers leave it out.
  notes_read: () => ({ text: 'Garden ideas\nPlant the beans behind the shed.' }),
  reminders_list: () => ({
    reminders: [{ title: 'Send the invoice', due: '2026-12-29T09:00' }, { title: 'Buy stamps' }],
  }),
}

const helper = vi.fn<LocalHelper>()
const findFiles = vi.fn()
const answer = createLocalAnswers({
  helper,
  findFiles,
  home: '/Users/ada',
  messagesRead: () => ({ enabled: false }),
  // Jarn's own reminders carry their due time in milliseconds, unlike the helper's date strings.
  // 600,000 ms after 10 AM is 10:10 AM.
  ownReminders: () => [{ title: 'check the oven', due: NOW.getTime() + 600_000 }],
  entry: (service) => ({ name: service, icon: service }),
})
/**
 * The service and verb stay the same even for notes or files, because the source is read from the
 * text alone.
 */
const ask = (text: string, isTurnedOff = false) =>
  answer({ id: 'a', ask: text, service: 'calendar', verb: 'read' }, new AbortController().signal, isTurnedOff)
/**
 * Gives the text of an answer, otherwise the outcome, such as "fallback", or undefined when the
 * ask wasn't taken at all.
 */
const told = (result: ConnectorAskResult | undefined) =>
  result?.outcome === 'answered' ? result.text : result?.outcome

beforeEach(() => {
  // Faking only `Date` fixes what today means while real timers and `performance.now` keep
  // running.
  vi.useFakeTimers({ now: NOW, toFake: ['Date'] })
  helper.mockClear()
  // `mockClear` drops the recorded calls but keeps the implementation, so one set by an earlier
  // test has to be replaced here.
  helper.mockImplementation(async (op, input) => ({ ...REPLIES[op]!(input as JsonObject), ok: true }))
  return () => vi.useRealTimers()
})

// At 10 AM the Standup is over: the list for today has 2 more events, while the count says 3. This
// week's 4 are Lunch, Budget review, Dentist and Island, without the declined talk. The afternoon
// runs from 12 to 6 PM, so Lunch and Budget review leave three gaps. Between 3 and 5 on December
// 31, the 15 minutes before the Dentist are too short to mention. "AI" falls back although the
// letters occur in Haines, and Kim does because she declined Planning.
it.each([
  [
    "What's on my calendar today?",
    'You have 2 more events today: Lunch with Mara at 12:30 PM and Budget review at 4 PM.',
  ],
  ['what do I have tomorrow', 'You have nothing on your calendar tomorrow.'],
  ['what do I have on January 8', 'You have one event on Friday, January 8: Party until 2 AM.'],
  [
    "what's on my calendar this week",
    'You have 4 more events this week, the first being Lunch with Mara today at 12:30 PM.',
  ],
  ['what am I doing this weekend', 'You have one event this weekend: Island on Saturday, January 2.'],
  ['any meetings on Wednesday', 'You have nothing on your calendar on Wednesday, December 30.'],
  ['how many meetings do I have today', 'You have 3 events today.'],
  ['am I free tomorrow at 3', "You're free tomorrow at 3 PM."],
  ['am I free today at 1', 'You have Lunch with Mara from 12:30 PM to 1:30 PM today.'],
  [
    'when am I free this afternoon',
    "You're free this afternoon from 12 PM to 12:30 PM, from 1:30 PM to 4 PM and from 5 PM to 6 PM.",
  ],
  [
    'when am I free on January 5',
    "You're free on Tuesday, January 5 from 9 AM to 7 PM. Your calendar also has Island, all day.",
  ],
  [
    'am I free on January 5 in the evening',
    "You're free on Tuesday, January 5, in the evening from 5 PM to 7 PM, from 8:30 PM to 9:30 PM and from 10 PM to 11 PM. You have Dinner with Sam from 7 PM to 8:30 PM and Call Tokyo from 9:30 PM to 10 PM. Your calendar also has Island, all day.",
  ],
  [
    'am I free on December 31 between 3 and 5',
    "You're free on Thursday, December 31 from 4 PM to 5 PM. You have Dentist appointment from 3:15 PM to 4 PM.",
  ],
  [
    'when am I free this week',
    'You have no appointments tomorrow, on Wednesday, December 30, on Friday, January 1, on Saturday, January 2 and on Sunday, January 3. Your calendar also has Island, all day.',
  ],
  ['when is my flight to Island', 'Flight to Island is on Tuesday, January 5, at 7:15 AM.'],
  [
    'when is my trip to Island',
    'Island is from Saturday, January 2 to Sunday, January 3. After that, from Tuesday, January 5 to Wednesday, January 6.',
  ],
  [
    'when is my dentist appointment',
    'Dentist appointment is on Thursday, December 31, at 3:15 PM, at Harbour Street 4.',
  ],
  ['when is my meeting with Tom', 'Planning is on Tuesday, February 9, at 10 AM.'],
  ['when is my lunch with Tom', 'fallback'],
  ['when is the AI meeting', 'fallback'],
  ['when is my meeting with Kim', 'fallback'],
  ['when is my next meeting', 'Your next event is Lunch with Mara, today at 12:30 PM, at Café Larkspur.'],
  ['what time is my last meeting today', 'Your last event is Budget review, today at 4 PM, on Google Meet.'],
  [
    'when does my last meeting end',
    'Your last event is Budget review, today from 4 PM to 5 PM, on Google Meet.',
  ],
  ["What's Mara's phone number?", "Mara Lindqvist's number is +44 7700 900123 (mobile)."],
  ["when is Mara's birthday", "Mara Lindqvist's birthday is on March 5."],
  ["what's Jose's number", "José Cole's number is 1."],
  ["what's Ben's number", "Ben Okafor's number is 3."],
  ["when is Ben's birthday", 'fallback'],
  ["when is Benj's birthday", "Benjamin Roth's birthday is on May 1."],
  ["what's in my beans note", 'fallback'],
  ["what's in my garden note", 'Your note “Garden ideas” says:\n\nPlant the beans behind the shed.'],
  ['what did I note about beans', 'Your note “Garden ideas” says:\n\nPlant the beans behind the shed.'],
  ['what did I note about the garden', 'Your note “Garden ideas” says:\n\nPlant the beans behind the shed.'],
  [
    'what are my reminders',
    'You have 3 reminders: check the oven, due today at 10:10 AM; Send the invoice, due tomorrow at 9 AM; Buy stamps.',
  ],
  [
    'do I have any reminders tomorrow',
    'You have one reminder tomorrow: Send the invoice, due tomorrow at 9 AM.',
  ],
])('answers "%s"', async (text, expected) => {
  expect(told(await ask(text))).toBe(expected)
})

// Times are as short as the question allows: a clock time for one day, a weekday within a week, a
// date for a search. Next week starts on Monday, January 4, so it holds the second Island through
// to Party on Thursday.
it.each([
  [
    "what's on my calendar next week",
    ['Jan 5 to Jan 6', 'Tue 7:15 AM', 'Tue 7 PM', 'Tue 9:30 PM', 'Thu 9 PM'],
  ],
  ["what's on my calendar on December 31", ['3:15 PM']],
  ['when am I free on January 2', ['Jan 2 to Jan 3']],
  ['when is my yoga class', ['Jan 12, 7 PM', 'Jan 19, 7 PM']],
])('shows the events for "%s" at %j', async (text, expected) => {
  // `toMatchObject` also compares the length of arrays, so a surplus event fails the case.
  const result = await ask(text)
  expect(result).toMatchObject({ local: { embeds: [{ events: expected.map((time) => ({ time })) }] } })
})

it('tells of a reminder for a day only its day, wherever the user is', async () => {
  // JavaScript parses a date without a time as midnight UTC, which is still the evening before in
  // New York. Read that way, the rent due on January 1 would be told as December 31.
  vi.stubEnv('TZ', 'America/New_York')
  onTestFinished(() => void vi.unstubAllEnvs())
  const reminders = [
    { title: 'Pay the rent', due: '2027-01-01' },
    { title: 'Buy stamps', due: '2026-12-28' },
    { title: 'Call Mara', due: '2026-12-25' },
  ]
  helper.mockResolvedValue({ ok: true, reminders })
  // `NOW` was built before the zone changed. The expected 5:10 AM is 10:10 AM UTC, so it holds
  // when the tests start in a zone that matches UTC in winter.
  expect(told(await ask('what are my reminders'))).toBe(
    'You have 4 reminders: Call Mara, overdue since Friday, December 25; Buy stamps, due today; check the oven, due today at 5:10 AM; Pay the rent, due on Friday, January 1.',
  )
  // An overdue reminder counts towards today as well, so only the rent on January 1 drops out of
  // the four.
  expect(told(await ask('what are my reminders for today'))).toBe(
    'You have 3 reminders today: Call Mara, overdue since Friday, December 25; Buy stamps, due today; check the oven, due today at 5:10 AM.',
  )
})

// On Sunday, January 3, next weekend means January 9 and 10, which are empty. On Wednesday,
// January 6, the events of the day before are over, but Island still runs through that day.
it.each([
  [
    new Date(2027, 0, 3, 20),
    'what am I doing next weekend',
    'You have nothing on your calendar next weekend.',
  ],
  [
    new Date(2027, 0, 6, 10),
    "what's on my calendar this week",
    'You have 2 events this week: Island until today; Party tomorrow at 9 PM.',
  ],
])('at %s, answers "%s"', async (now, text, expected) => {
  vi.setSystemTime(now)
  expect(told(await ask(text))).toBe(expected)
})

/**
 * One Standup on each day from January 1 to 14, so the week from January 4 to 10 has 7 and no day
 * without an appointment.
 */
const DAILY = Array.from({ length: 14 }, (_, at) => {
  const day = `2027-01-${String(at + 1).padStart(2, '0')}`
  return { title: 'Standup', start: `${day}T09:30`, end: `${day}T09:45` }
})
// With no empty day to name, the question about a free week falls back, while a single day still
// gets its gaps. A truncated list can't support a count, but its first event still answers what
// comes next.
it.each([
  ['when am I free next week', { events: DAILY }, 'fallback'],
  [
    'when am I free on January 5',
    { events: DAILY },
    "You're free on Tuesday, January 5 from 8 AM to 9:30 AM and",
  ],
  ['how many meetings do I have next week', { events: DAILY }, 'You have 7 events next week.'],
  ['how many meetings do I have this year', { events: DAILY, truncated: true }, 'fallback'],
  ['when is my next meeting', { events: DAILY, truncated: true }, 'Your next event is Standup'],
])('answers "%s" only where the events of many days tell it', async (text, reply, expected) => {
  helper.mockResolvedValue({ ok: true, ...reply })
  expect(told(await ask(text))).toContain(expected)
})

// An empty calendar isn't taken as proof of free time. The declined talk at index 4 is enough to
// answer that tomorrow at 3 is free, but Planning at index 10, six weeks away, is not. All-day
// events alone are named instead of counted as busy.
it.each([
  ['Am I free tomorrow at 3?', { events: [] }, "I can't tell"],
  [
    'Am I free on January 2?',
    { events: EVENTS.filter((event) => event.all_day) },
    'Your calendar only has Island, all day.',
  ],
  ['Am I free tomorrow at 3?', { events: EVENTS.slice(4, 5) }, "You're free tomorrow at 3 PM."],
  ['Am I free tomorrow at 3?', { events: EVENTS.slice(10, 11) }, "I can't tell"],
  ["What's on my calendar this week?", { events: [] }, "This Mac's calendar has nothing this week."],
  ['how many meetings do I have this week', { events: [] }, "This Mac's calendar has nothing this week."],
  ['when is my next meeting', { events: [] }, "This Mac's calendar has nothing in the next two weeks."],
  ['how many meetings do I have tomorrow', { events: EVENTS.slice(4, 5) }, 'You have no events tomorrow.'],
])('answers "%s" from %j with "%s"', async (text, reply, expected) => {
  helper.mockResolvedValue({ ok: true, ...reply })
  expect(told(await ask(text))).toContain(expected)
})

// The trip matches the title, so the note is shown from its start. The hotel appears only after
// 400 other lines, so the excerpt opens with an ellipsis at that line and runs to the end.
it.each([
  ['the trip to Lisbon', /^Your note “Lisbon trip” says:\n\nWalk 0\n/],
  ['the hotel in Lisbon', /says:\n\n…\nHotel: Casa do Sol\nLate check-in$/],
])('shows the part of a long note that is about %s', async (subject, expected) => {
  const walks = Array.from({ length: 400 }, (_, at) => `Walk ${at}`)
  const text = ['Lisbon trip', ...walks, 'Hotel: Casa do Sol', 'Late check-in'].join('\n')
  // The search returns just an id and a title, so the long text can only come from the second op.
  helper.mockImplementation(async (op) =>
    op === 'notes_read' ? { ok: true, text } : { ok: true, notes: [{ id: 'n', title: 'Lisbon trip' }] },
  )
  expect(told(await ask(`what did I note about ${subject}`))).toMatch(expected)
})

// Each fails for its own reason: no such contact, a contact without an email address, no matching
// note, no matching event, and an event that matches by title but that the user declined.
it.each([
  "what's Zed's number",
  "what's Mara's email address",
  'what did I note about the sea',
  'when is my interview',
  'when is my declined meeting',
])('leaves "%s" to others when the source does not know', async (text) => {
  expect(told(await ask(text))).toBe('fallback')
})

it('lets the ask wait for an access that macOS can still give, and names the pane for one that it refused', async () => {
  // Builds a helper whose reads fail with `calendar_off` while its `access` op reports the given
  // state. The failure alone doesn't tell whether macOS can still ask, so the answer needs both.
  const off =
    (access: string) =>
    async (op: string): Promise<LocalReply> =>
      op === 'access' ? { ok: true, calendar: access } : { ok: false, error: 'calendar_off' }
  helper.mockImplementation(off('not-determined'))
  expect(await ask('what do I have today')).toMatchObject({
    text: 'Can I look at your calendar to answer that? Tap Allow or say yes.',
    local: { access: { source: 'calendar', button: 'Allow' } },
  })
  helper.mockImplementation(off('denied'))
  expect(await ask('what do I have today')).toMatchObject({
    text: "Calendar access is off for Jarn. Tap Open Settings, turn on Jarn, and I'll finish this.",
    local: { access: { button: 'Open Settings' } },
  })
})

// A question that merely names a person falls back whatever the access state, since another source
// may know them. Mentioning "my contacts" makes the missing access the answer.
it.each([
  ['denied', "When is Taylor Swift's birthday?", 'fallback'],
  ['denied', "What's Mara's phone number?", 'fallback'],
  ['not-determined', "What's Mara's phone number?", 'fallback'],
  ['denied', "What's Mara's number in my contacts?", 'Contacts access is off for Jarn.'],
  ['not-determined', 'Find Mara in my contacts', 'Can I look in your contacts to answer that?'],
])('with contacts access %s, answers "%s" with "%s"', async (contacts, text, expected) => {
  helper.mockImplementation(async (op) =>
    op === 'access' ? { ok: true, contacts } : { ok: false, error: 'contacts_off' },
  )
  expect(told(await ask(text))).toContain(expected)
})

// Only the question about a person that doesn't mention the contacts is passed on as a fallback.
// The others return undefined, which leaves it to the user to connect the source first.
it.each([
  ["What's Mara's phone number?", 'fallback'],
  ["What's Mara's number in my contacts?", undefined],
  ["What's on my calendar today?", undefined],
])('answers "%s" with %s once the user has disconnected the source', async (text, expected) => {
  expect(told(await ask(text, true))).toBe(expected)
  // A source that the user turned off must not be read, not even to find out its access.
  expect(helper).not.toHaveBeenCalled()
})

it('tells an app that was never allowed from one that the user refused', async () => {
  // The `access` reply is keyed by the part of the op before the underscore, so a failed
  // `notes_search` looks up `notes`.
  const notes =
    (access: string) =>
    async (op: string): Promise<LocalReply> =>
      op === 'access' ? { ok: true, notes: access } : { ok: false, error: 'access_off', detail: 'notes' }
  helper.mockImplementation(notes('not-determined'))
  // Undefined means that the app has yet to be connected. Once refused, the same failure is
  // explained in words instead.
  expect(await ask('what did I note about the garden')).toBeUndefined()
  helper.mockImplementation(notes('denied'))
  expect(told(await ask('what did I note about the garden'))).toContain('Automation, under Jarn.')
})

it('shows the files that it found, and says when there are none', async () => {
  const hit = { path: '/Users/ada/Documents/Home insurance.pdf', name: 'Home insurance.pdf' }
  const result = { ok: true, hits: [hit], total: 1 } as FileFindResult
  findFiles.mockResolvedValueOnce(result)
  // The file search doesn't go through the helper, so its entry under `tools` is added separately
  // and has to be checked here.
  expect(await ask('find the insurance PDF')).toMatchObject({
    text: 'I found Home insurance.pdf in Documents.',
    local: { files: [hit] },
    source: { service: 'files', tools: [{ tool: 'files_find', ok: true }] },
  })
  expect(findFiles).toHaveBeenCalledWith(
    expect.objectContaining({ textTerms: ['insurance'], kinds: ['pdf'] }),
  )
  findFiles.mockResolvedValueOnce({ ...result, hits: [], total: 0 })
  expect(told(await ask('find the insurance PDF'))).toBe('I found no PDF for “insurance” on this Mac.')
  // `join` gives "heating" only when that is the sole term; both terms together give
  // "landlord,heating" and find nothing. The hit therefore shows that the search was repeated with
  // fewer terms, and the text has to say which word matched.
  findFiles.mockImplementation(async ({ textTerms }) =>
    textTerms.join() === 'heating' ? result : { ...result, hits: [], total: 0 },
  )
  expect(await ask('where is the letter to the landlord about the heating')).toMatchObject({
    text: 'I found no document for “landlord heating” on this Mac, but Home insurance.pdf has “heating”.',
    local: { files: [hit] },
  })
})
