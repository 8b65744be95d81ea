/*
 * Tests how Jarn answers from the sources of a practice Mac: calendar, reminders, contacts, files,
 * mail, messages, notes, music and maps. All tests share one running app and one home folder, so
 * permissions, connections and written files carry over from test to test, and the order matters.
 * A test writes the data, asks in plain words and waits for text on the island. Where a model
 * takes part, its replies are queued before the ask, and the log or the model's requests show what
 * a tool gave back.
 */
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { beforeAll, expect, it } from 'vitest'
import { appFile, draftsIn, mailIndexPath } from '../practice/mac/helper/local-sources/mail-files.ts'
import { messagesPath } from '../practice/mac/helper/local-sources/messages-database.ts'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import type { ConnectorView } from '../src/shared/connectors/views.ts'
import type { HeadsUp } from '../src/shared/daily/meetings.ts'
import type { ConnectorOutcome } from '../src/shared/ipc/connectors.ts'
import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import type { BackgroundTask } from '../src/shared/tasks/task.ts'
import { answerWith, loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()

/** "2026-09-24", `days` from now, in local time. */
function dayFrom(days: number): string {
  // Adding to the day of the month lets Date roll over: the 31st of a month with 31 days plus 1
  // becomes the 1st of the next. Counting calendar days instead of 24 hours also keeps a clock
  // change from shifting the result. The Swedish locale is used for its year-month-day form.
  const now = new Date()
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + days).toLocaleDateString('sv-SE')
}

/** How Jarn calls the days that are left of this week. */
function restOfWeek(): string {
  // The week ends on Sunday here, which getDay numbers 0. So Sunday has only today left, Saturday
  // (6) the weekend, and Monday to Friday count as the week.
  const day = new Date().getDay()
  if (day === 0) return 'today'
  return day === 6 ? 'this weekend' : 'this week'
}

/**
 * Replaces the whole calendar, so a caller passes every event that should exist, and an empty list
 * clears it.
 */
function writeCalendar(events: object[]): void {
  const file = join(jarn.home, 'Library/Calendars/events.json')
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, JSON.stringify(events))
}

/**
 * The usual calendar, which later tests count on. A test that writes other events calls this again
 * at its end. The third event lies nine days ahead, so that it stays out of the answers about
 * tomorrow.
 */
function writeEvents(): void {
  const [tomorrow, later] = [dayFrom(1), dayFrom(9)]
  writeCalendar([
    { id: 'a', title: 'Budget review', start: `${tomorrow}T09:00`, end: `${tomorrow}T10:00` },
    { id: 'b', title: 'Lunch with Mara', start: `${tomorrow}T12:30`, end: `${tomorrow}T13:30` },
    {
      id: 'c',
      title: 'Dentist',
      start: `${later}T15:15`,
      end: `${later}T16:00`,
      location: 'Harbour Street 4',
    },
  ])
}

/**
 * Has to agree with the two events that writeEvents puts on tomorrow, in titles, times and order.
 */
const TOMORROW = 'You have 2 events tomorrow: Budget review at 9 AM and Lunch with Mara at 12:30 PM.'

/**
 * Passes as soon as the expected text is part of what the island shows, so a fragment that only
 * the right answer has is enough.
 */
async function answer(ask: string, expected: string): Promise<void> {
  await jarn.pointAtIsland()
  await jarn.ask(ask)
  await soon(jarn.island).toContain(expected)
}

/** Has the planner call a tool for an ask, and returns what it is told of the result. */
async function useTool(
  said: string,
  { tool, input, effect = 'read' }: { tool: string; input: object; effect?: string },
  ask: () => Promise<unknown> = () => jarn.ask(said),
): Promise<string> {
  // The input travels as a JSON string inside the step, so the object is serialised here once and
  // callers pass plain objects.
  const step = wireStep({ id: 'use', tool: 'service', target: tool, input: JSON.stringify(input), effect })
  const plan = { interpretation: emptyInterpretation('answer', 'answer'), steps: [step] }
  // Two replies for one ask: the plan with the tool step, which says to continue, and then the
  // answer that ends it. Both have to be queued before the ask goes out.
  jarn.model.queue({ json: wirePlan({ ...plan, next: 'continue' }) }, answerWith('That is what it has.'))
  await ask()
  await jarn.untilEnded(said)
  // Reads the result of the first step from the action log, not from the island. It comes back as
  // JSON text for substring checks, so quotes and line breaks in it are escaped.
  return JSON.stringify(entriesOf(loggedAsk(jarn.userData, said), 'step')[0]?.result)
}

beforeAll(async () => {
  await jarn.signIn()
  writeEvents()
})

// Two consents follow each other, Jarn's own question on the island and then the alert of the
// system. The ask is not repeated after them, so the answer shows that Jarn took it up again.
it('answers from the calendar once the person has allowed it, and goes on by itself', async () => {
  await answer("What's on my calendar tomorrow?", 'Can I look at your calendar to answer that?')
  await jarn.press('Allow', 'island.html')
  await soon(() => jarn.onScreen(`document.querySelector('.alert')?.textContent`)).toContain('your calendar')
  await jarn.press('Allow', '.alert')
  await soon(jarn.island).toContain(TOMORROW)
  await answer('When is my dentist appointment?', 'at 3:15 PM, at Harbour Street 4.')
  // One o'clock falls inside the lunch from 12:30 to 13:30, so the answer names that event and its
  // times.
  await answer('Am I free tomorrow at 1?', 'You have Lunch with Mara from 12:30 PM to 1:30 PM tomorrow.')
  // With an empty calendar, Jarn must not claim that the person is free, but say that it can't
  // tell.
  writeCalendar([])
  await answer('Am I free tomorrow at 3?', "so I can't tell")
  await answer('How many meetings do I have this week?', `This Mac's calendar has nothing ${restOfWeek()}.`)
  writeEvents()
})

it('adds a reminder to Reminders', async () => {
  await jarn.person.call('setPermission', { permission: 'reminders', word: 'granted' })
  await jarn.ask('Remind me on Friday to pay the rent')
  const items = join(jarn.home, 'Library/Reminders/items.jsonl')
  await soon(() => existsSync(items) && readFileSync(items, 'utf8')).toContain('pay the rent')
})

it("answers with the latest screenshot, the whole of a full week, and today's reminders", async () => {
  // One name is in English and old, the other in German and from yesterday, so the search has to
  // know both forms. Both files are written now, so their times are set by hand to differ.
  const latest = `Bildschirmfoto ${dayFrom(-1)} um 09.00.00.png`
  const screenshots = { 'Screenshot 2024-03-01 at 10.00.00.png': '2024-03-01', [latest]: dayFrom(-1) }
  for (const [name, day] of Object.entries(screenshots)) {
    const path = join(jarn.home, 'Desktop', name)
    writeFileSync(path, '')
    utimesSync(path, new Date(day), new Date(day))
  }
  await answer('Find my latest screenshot', `I found ${latest} in Desktop.`)

  const days = Array.from({ length: 14 }, (_, at) => dayFrom(at + 1))
  const event = (day: string, hour: number) => {
    const title = `Visit on ${day} at ${hour}`
    return { id: title, title, start: `${day}T${hour}:00`, end: `${day}T${hour}:30` }
  }
  // Four events on each of 14 days make 56, enough to show whether a long list gets cut.
  writeCalendar(days.flatMap((day) => [10, 12, 14, 16].map((hour) => event(day, hour))))
  // Days until the next Monday, from 1 to 7. On a Wednesday, getDay is 3, (3 + 6) % 7 is 2, and 7
  // - 2 gives 5; on a Monday it gives 7, never 0. The Friday checked below is at most 11 days
  // ahead, within the 14 written, and its event at 16 is the last of that day.
  const toMonday = 7 - ((new Date().getDay() + 6) % 7)
  await answer("What's on my calendar next week?", `Visit on ${dayFrom(toMonday + 4)} at 16`)
  writeEvents()

  // Appended, one JSON object to a line, because the file already holds the reminder of the test
  // before.
  const reminders = ['Water the plants', 'Call the bank'].map((title) => ({ title, due: dayFrom(0) }))
  appendFileSync(
    join(jarn.home, 'Library/Reminders/items.jsonl'),
    reminders.map((reminder) => `${JSON.stringify(reminder)}\n`).join(''),
  )
  await jarn.ask('What do I have to do today?')
  await soon(jarn.island).toMatch(/water the plants.*Call the bank/is)
})

// Once access is denied, the way back leads through System Settings instead of an alert. Turning
// the switch on there has to resume the waiting ask, since the test does not ask again.
it('opens the pane of a refused access, and goes on when its switch is on', async () => {
  await jarn.person.call('setPermission', { permission: 'calendar', word: 'denied' })
  await answer("What's on my calendar tomorrow?", 'Calendar access is off for Jarn.')
  await jarn.press('Open Settings', 'island.html')
  await soon(() => jarn.onScreen(`document.querySelector('.settings h1')?.textContent`)).toBe('Calendars')
  await jarn.press('Jarn', '.settings')
  await soon(jarn.island).toContain(TOMORROW)
})

it('leaves a question about somebody to the planner while the contacts are refused', async () => {
  await jarn.person.call('setPermission', { permission: 'contacts', word: 'denied' })
  jarn.model.queue(answerWith('Taylor Swift was born on December 13.'))
  await answer("When is Taylor Swift's birthday?", 'December 13')
  // Puts the permission back to undecided, because the next test expects to be asked about the
  // contacts.
  await jarn.person.call('setPermission', { permission: 'contacts', word: 'not-determined' })
})

it('looks up a number after a spoken or typed yes, and a note', async () => {
  await answer("What's Mara's phone number in my contacts?", 'Can I look in your contacts to answer that?')
  // The yes is given as an ask of its own, in place of a press on the island. The system's alert
  // still needs its press.
  await jarn.ask('Yes')
  await jarn.press('Allow', '.alert')
  await soon(jarn.island).toContain("Mara Lindqvist's number is +44 7700 900123")
  await answer('What did I note about the garden?', 'Plant the beans behind the shed')
  const views = await jarn.run<ConnectorView[]>(
    'island.html',
    `jarnConnectors.connect('contacts').then(() => jarnConnectors.list())`,
  )
  const { connection } = views.find(({ service }) => service === 'contacts')!
  expect(connection).toMatchObject({ toolCount: 1 })
  // A source that was disconnected on purpose is reported as not connected, where the same
  // question at the start of this test led to an offer to look.
  await jarn.run('island.html', `jarnConnectors.disconnect(${JSON.stringify(connection!.id)})`)
  await answer("What's Mara's phone number in my contacts?", "Contacts isn't connected")
})

it('opens System Settings only for a press on Turn on, and not for a task that meets a refusal', async () => {
  for (const permission of ['calendar', 'reminders'] as const)
    await jarn.person.call('setPermission', { permission, word: 'denied' })
  const settings = () => jarn.onScreen(`document.querySelector('.settings h1')?.textContent`)
  // Closes every Settings window, as an earlier test has opened one. The checks below only mean
  // something if none is open at the start.
  const closeSettings = `practiceScreen.listWindows().filter(({ app }) => app === 'Settings')
    .map(({ id }) => practiceScreen.changeWindow({ window: id, close: true }))`
  await jarn.onScreen(closeSettings)
  await soon(settings).toBeUndefined()
  const goal = 'Say what is on my calendar this month'
  // Each call gets its own range, so no two are the same: call(2) runs from the 2nd to the 12th.
  const call = (day: number) => ({
    kind: 'worker' as const,
    calls: [{ name: 'calendar_list_events', input: { start: `2026-09-0${day}`, end: `2026-09-1${day}` } }],
  })
  const off = 'Calendar access is off.'
  jarn.model.queue(call(1), call(2), call(3), { kind: 'worker', text: `I could not look: ${off}` })
  await jarn.run(
    'island.html',
    `jarnIsland.startBackgroundTask(${JSON.stringify({ kind: 'agent-task', projectPath: '', goal })})`,
  )
  const task = async () =>
    (await jarn.run<BackgroundTask[]>('island.html', 'jarnIsland.getBackgroundTasks()')).find(
      (each) => each.goal === goal,
    )
  await soon(async () => (await task())?.status).toBe('completed')
  // Four requests reach the worker. The first comes before any refusal, and the three after it
  // each carry one, hence the count of 3.
  const told = jarn.model.requests('worker').filter(({ text }) => text.includes(off))
  expect(told).toHaveLength(3)
  expect(await settings()).toBeUndefined()
  // The contrast to the task: a direct connect does open the pane. With void, the script does not
  // hand the promise back, so the test can go on to look at the screen.
  await jarn.run('island.html', `void jarnConnectors.connect('calendar')`)
  await soon(settings).toBe('Calendars')
  await jarn.onScreen(closeSettings)
})

it('finds a note of an Obsidian vault, until its folder is blocked', async () => {
  const vault = join(jarn.home, 'Ideas')
  const settings = join(jarn.home, 'Library/Application Support/obsidian/obsidian.json')
  for (const folder of [join(vault, 'Money'), dirname(settings)]) mkdirSync(folder, { recursive: true })
  writeFileSync(join(vault, 'Money/Pricing.md'), 'The small plan costs nine euros')
  // The vault is found through this list of Obsidian's own, so the list and the note are both in
  // place before the source is connected.
  writeFileSync(settings, JSON.stringify({ vaults: { a: { path: vault, ts: 1, open: true } } }))
  await jarn.run('island.html', `jarnConnectors.connect('obsidian')`)
  const lookUp = (said: string, ask?: () => Promise<unknown>) =>
    useTool(said, { tool: 'obsidian_search', input: { query: 'pricing' } }, ask)
  // Serves both as the label of the button to press and as the text of the ask, by which useTool
  // finds the end of the run and its log.
  const example = 'Find my notes about pricing'
  const pressExample = async () => {
    await jarn.run('island.html', `jarnConnectors.openWindow({ show: 'service', service: 'obsidian' })`)
    // Returns whether the button was there, so that polling repeats while the window loads and
    // stops after the one click that worked.
    const click = `(() => {
      const find = (each) => each.textContent === ${JSON.stringify(example)}
      const button = [...document.querySelectorAll('[role=dialog] button')].find(find)
      button?.click()
      return Boolean(button)
    })()`
    await soon(() => jarn.run('connections.html', click)).toBe(true)
  }
  expect(await lookUp(example, pressExample)).toContain('Money/Pricing.md')
  await jarn.run('island.html', `jarnPrivacy.blockFolder(${JSON.stringify(join(vault, 'Money'))})`)
  const blocked = await lookUp('What does Obsidian say about pricing?')
  // Makes sure that the tool did give a result about notes; without this, an unrelated failure
  // would also satisfy the next check.
  expect(blocked).toContain('notes')
  expect(blocked).not.toContain('Pricing.md')
})

it('has macOS ask about Mail when it is turned on, and then reads a mail that has no file', async () => {
  await jarn.person.call('setPermission', { permission: 'automation', word: 'not-determined' })
  await jarn.summon()
  // Not awaited here, because connecting waits for the alert that the test itself answers below.
  // Awaiting it now would leave nobody to press Allow.
  const connecting = jarn.run<ConnectorOutcome>('island.html', `jarnConnectors.connect('mail')`)
  await soon(jarn.island).toContain('macOS is asking whether Jarn may use Mail.')
  await jarn.press('Allow', '.alert')
  expect(await connecting).toMatchObject({ ok: true })
  const ben = { tool: 'mail_read', input: { id: '106802' } }
  expect(await useTool('What does the mail from Ben say?', ben)).toContain('The first one leaves at ten.')
})

it('turns on every source of this Mac that Connections lists', async () => {
  // Granted beforehand, so that no alert holds up the connections below, which are all started at
  // once. Reminders needs its permission too, although the list has no service of that name.
  for (const permission of ['calendar', 'reminders', 'contacts'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  const outcomes = await jarn.run<[string, ConnectorOutcome][]>(
    'island.html',
    `jarnConnectors.list().then((views) => Promise.all(
      views.filter(({ local }) => local).map(async ({ service }) => [service, await jarnConnectors.connect(service)]),
    ))`,
  )
  expect(outcomes.map(([service]) => service).toSorted()).toEqual([
    'calendar',
    'contacts',
    'files',
    'mail',
    'maps',
    'messages',
    'music',
    'notes',
    'obsidian',
  ])
  // Compares the failures themselves with an empty list, so that a failing run names the service
  // and its outcome.
  expect(outcomes.filter(([, { ok }]) => !ok)).toEqual([])
})

// These rely on the test above having connected the sources. No reply is queued for a model, so
// each answer has to come from Jarn's own handling of the words.
it.each([
  ["What's Anna's phone number?", "Anna Berg's number is"],
  ['Find my note about the trip to Lisbon', 'Call with Mara'],
  ['Did the bank write to me?', 'from Larkspur Bank'],
  ['Play my running playlist', 'Playing Running.'],
  ['Find a pharmacy near Quay Road', 'Harbour Pharmacy, 21 Quay Road'],
])('answers "%s", which Connections offers, without a model', async (said, expected) => {
  await answer(said, expected)
})

it('finds and reads mails, also without the index of Mail, and leaves a draft to the user', async () => {
  const bank = { tool: 'mail_search', input: { from: 'bank' } }
  const found = await useTool('Did the bank write to me?', bank)
  expect(found).toContain('Your new card')
  // Takes the id out of the search result and passes it on, as a planner would, which shows that
  // what the search returns is enough to read the mail.
  const id = /106847/.exec(found)?.[0]
  expect(await useTool('What does it say?', { tool: 'mail_read', input: { id } })).toContain('**Friday**')
  // Moves the index away, so the same search has to find the mail without it. It goes back at the
  // end of this part, after the larger mailbox has been tried.
  renameSync(mailIndexPath(jarn.home), join(jarn.home, 'index'))
  expect(await useTool('Is there news from the bank?', bank)).toContain('Your new card')
  // Mails without files, while the index is away too. Here the search can't give a normal result,
  // and has to tell the user what to do instead.
  const many = Array.from({ length: 1001 }, (_, at) => ({
    id: at + 1,
    from: 'Ben <ben@example.com>',
    subject: 'Hi',
    at: new Date(),
    text: '',
    file: 'none' as const,
  }))
  const mails = appFile(jarn.home, 'mails.json')
  const before = readFileSync(mails)
  writeFileSync(mails, JSON.stringify(many))
  expect(await useTool('Has the bank written to me?', bank)).toContain('then quit and reopen Jarn.')
  writeFileSync(mails, before)
  renameSync(join(jarn.home, 'index'), mailIndexPath(jarn.home))

  const views = await jarn.run<ConnectorView[]>('island.html', 'jarnConnectors.list()')
  const { connection } = views.find(({ service }) => service === 'mail')!
  await jarn.run('island.html', `jarnConnectors.setWrites(${JSON.stringify(connection!.id)}, true)`)
  const draft = { to: ['tom@haines.example'], subject: 'Late', body: "I'm late.\nSee you soon" }
  const write = { tool: 'mail_create_draft', input: draft, effect: 'change' }
  const said = "Draft a mail to Tom that I'm late"
  // The yes belongs inside the ask, because useTool then waits for the end of the run, and a draft
  // is not written before it is confirmed. Waiting for the body on the island also shows that the
  // user sees the text first.
  await useTool(said, write, async () => {
    await jarn.ask(said)
    await soon(jarn.island).toContain('See you soon')
    await jarn.press('Yes', 'island.html')
  })
  // The body went in with a bare line feed and is stored with a carriage return before it. The
  // exact list also shows that one yes made one draft.
  expect(draftsIn(jarn.home)).toEqual([
    { to: 'tom@haines.example', subject: 'Late', body: "I'm late.\r\nSee you soon" },
  ])

  // Unlike the plans of useTool, this one does not ask to continue and has no second reply queued,
  // so the closing line on the island has to come from Jarn.
  const reply = wireStep({
    id: 'reply',
    tool: 'service',
    target: write.tool,
    input: JSON.stringify({ ...draft, subject: 'Ill' }),
    effect: 'change',
    say: 'Replying to Tom',
  })
  jarn.model.queue({
    json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps: [reply] }),
  })
  const replySaid = "Reply to Tom that I'm ill"
  await jarn.ask(replySaid)
  await soon(jarn.island).toContain('Ill')
  await jarn.press('Yes', 'island.html')
  await jarn.untilEnded(replySaid)
  await soon(jarn.island).toContain('Opened a mail for you to send.')
})

it('tells the planner every appointment of a full month, and that the texts of the mails were not searched', async () => {
  const month = Array.from({ length: 80 }, (_, at) => {
    // Three visits a day, at 13, 14 and 15 o'clock. Visit 79, the last, falls on day 1 + 26 = 27
    // at 14 o'clock, so all 80 lie within the 31 days and below the limit of 200 asked for.
    const [day, hour] = [dayFrom(1 + Math.floor(at / 3)), 13 + (at % 3)]
    const attendees = ['Ann', 'Ben', 'Cleo', 'Dora'].map((name) => ({
      name,
      email: `${name.toLowerCase()}@example.com`,
    }))
    // The full stop in the title keeps one title from being found in another: "Visit 1." is not
    // part of "Visit 10."
    return {
      id: `visit-${at}`,
      title: `Visit ${at}.`,
      start: `${day}T${hour}:00`,
      end: `${day}T${hour}:50`,
      attendees,
    }
  })
  writeCalendar(month)
  const range = { start: dayFrom(0), end: dayFrom(31), limit: 200 }
  await useTool('Which afternoons am I free this month?', { tool: 'calendar_list_events', input: range })
  // A function, because it is read again after the second ask, when the latest request is another
  // one.
  const told = () => jarn.model.requests('plan').at(-1)!.text
  expect(month.filter(({ title }) => !told().includes(title))).toEqual([])
  writeEvents()

  // The result has to say that the texts were left out, or the planner could take an empty list
  // for proof that no such mail exists.
  await useTool('Has anybody written to me about soup?', { tool: 'mail_search', input: { query: 'soup' } })
  expect(told()).toContain('not_searched')
})

it('tells the planner that the changes of Calendar are off, and that Contacts has none', async () => {
  // Sends the same words as the ask and as the search for tools, and returns the raw output of
  // that step, not JSON text as useTool does.
  async function search(text: string) {
    const step = wireStep({ id: 'find', tool: 'tools_search', text })
    const interpretation = emptyInterpretation('answer', 'answer')
    jarn.model.queue(
      { json: wirePlan({ interpretation, steps: [step], next: 'continue' }) },
      answerWith('Turn them on first.'),
    )
    await jarn.ask(text)
    await jarn.untilEnded(text)
    return entriesOf(loggedAsk(jarn.userData, text), 'step')[0]?.result.out
  }
  expect(await search('Create an event in Calendar')).toContain(
    'until the user turns them on in Connections. They are only calendar_create_event, reminders_create: promise the user no other change.',
  )
  expect(await search('Add a person to Contacts')).toContain('Contacts is connected READ-ONLY here')
})

it('plays a playlist without a question, and tells how long a way takes', async () => {
  const playlist = { query: 'running', kind: 'playlist' }
  await useTool('Play my running playlist', { tool: 'music_play', input: playlist, effect: 'change' })
  // Copies the data attributes into a plain object that can leave the page. With no player on the
  // screen it is empty, so polling goes on instead of failing.
  const player = () =>
    jarn.onScreen(`({ ...document.querySelector('.music')?.dataset })`) as Promise<{ state?: string }>
  await soon(player).toMatchObject({ state: 'playing', name: 'Night Ferry' })
  await answer('What song is this?', 'Night Ferry')
  const added = { tool: 'music_play', input: { query: 'focus', kind: 'playlist' }, effect: 'change' }
  await useTool('Play my focus playlist', added)
  await soon(player).toMatchObject({ state: 'playing', name: 'Low Tide' })
  await useTool('Play my running playlist again', { ...added, input: playlist })
  await soon(player).toMatchObject({ state: 'playing', name: 'Night Ferry' })
  // A song that does not start has to be reported as such, and the one that was playing has to go
  // on.
  const inCloud = { tool: 'music_play', input: { query: 'distant shore' }, effect: 'change' }
  expect(await useTool('Play Distant Shore', inCloud)).toContain('did not start')
  await soon(player).toMatchObject({ state: 'playing', name: 'Night Ferry' })
  await jarn.press('Pause', '.music')

  const wayFrom = (from: string) => ({
    tool: 'maps_travel_time',
    input: { from, to: 'the airport', by: 'transit' },
  })
  expect(
    await useTool('How long from 7 Quay Road to the airport by train?', wayFrom('7 Quay Road')),
  ).toContain('minutes')
  // An address that can't be found is named in the result, so the planner can tell which end of
  // the way was wrong.
  expect(await useTool('How long from 9 Nowhere Lane to the airport?', wayFrom('9 Nowhere Lane'))).toContain(
    'Not found: 9 Nowhere Lane.',
  )
})

it('finds a file and opens it, and neither finds nor shows it once its folder is blocked', async () => {
  const folder = join(jarn.home, 'Documents/Home')
  const reveal = () =>
    jarn.run('island.html', `jarn.revealFile(${JSON.stringify(join(folder, 'Home insurance.pdf'))})`)
  await answer('Find the insurance PDF', 'I found Home insurance.pdf in Home.')
  // The first wording leans on the file found just before, the second names it again. The window
  // is closed after each round, so the second can't pass on the document of the first.
  for (const ask of ['open it', 'open the insurance PDF']) {
    await jarn.ask(ask)
    await soon(() =>
      jarn.onScreen(`document.querySelector('[data-app=Files] [role=document]')?.innerText`),
    ).toBe('Home insurance, policy HI-2207, until 30 June')
    await jarn.press('Close', '[data-app=Files]')
    // Another ask in between.
    await answer('help', 'You can say "open Notes')
  }
  expect(await reveal()).toEqual({ ok: true })
  // The block has to hold in both ways to the file: the search, and a direct call with the full
  // path that worked a moment ago.
  await jarn.run('island.html', `jarnPrivacy.blockFolder(${JSON.stringify(folder)})`)
  await answer('Find the insurance PDF', 'I found no PDF')
  expect(await reveal()).toMatchObject({ error: 'That file is in a folder you blocked in Settings.' })
})

it('offers to turn on reading messages, and goes on after a yes', async () => {
  await jarn.run('island.html', `jarnConnectors.connect('messages')`)
  const read = { kind: 'worker' as const, calls: [{ name: 'messages_recent', input: { person: 'Mara' } }] }
  jarn.model.queue(read, { kind: 'worker', text: 'Reading messages is off.' })
  await answer('What did Mara text me?', 'Reading your messages is off. Want me to turn it on?')
  // The worker makes the same call as before, but now the source is on. The reply is queued before
  // the press, as the press sets the ask going again.
  jarn.model.queue(read, { kind: 'worker', text: 'The keys are under the blue pot.' })
  await jarn.press('Allow', 'island.html')
  await soon(jarn.island).toContain('The keys are under the blue pot.')
  // The queued reply alone would prove nothing, since the test wrote it. That the last request
  // already holds these words shows that the message was really read.
  expect(jarn.model.requests('worker').at(-1)?.text).toContain('under the blue pot')
})

it('texts somebody after one yes to a card with their name and number', async () => {
  const views = await jarn.run<ConnectorView[]>('island.html', 'jarnConnectors.list()')
  const { connection } = views.find(({ service }) => service === 'messages')!
  await jarn.run('island.html', `jarnConnectors.setWrites(${JSON.stringify(connection!.id)}, true)`)
  // Only a first name goes in. The card has to show the full name and the number it was resolved
  // to, so that the user confirms the actual receiver.
  const input = JSON.stringify({ to: 'Mara', text: 'Friday works' })
  const step = wireStep({ id: 'text', tool: 'service', target: 'messages_send', effect: 'send', input })
  const said = 'Text Mara that Friday works'
  jarn.model.queue({
    json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps: [step] }),
  })
  await jarn.ask(said)
  await soon(jarn.island).toMatch(/Mara Lindqvist.*\+44 7700 900123/s)
  await jarn.press('Yes', 'island.html')
  await jarn.untilEnded(said)
  const database = new DatabaseSync(messagesPath(jarn.home), { readOnly: true })
  // The newest row has the highest ROWID. The text is stored within a binary body, so the bytes
  // are turned into a string and searched, not compared as a whole.
  const latest = database
    .prepare('SELECT attributedBody AS body, is_from_me AS mine FROM message ORDER BY ROWID DESC')
    .get()
  database.close()
  expect(latest?.mine).toBe(1)
  expect(Buffer.from(latest?.body as Uint8Array).toString()).toContain('Friday works')
})

it('tells of a meeting once, but not during a call, and opens its link', async () => {
  const link = 'https://acme.zoom.us/j/81234567890'
  // The start is 14 minutes away, just inside the 15 minutes of notice set below. Both times are
  // fixed once, so a meeting written again later is the same one, with the same id and start.
  const [start, end] = [14, 44].map((minutes) => new Date(Date.now() + minutes * 60_000).toISOString())
  const writeMeetings = (...titles: string[]) =>
    writeCalendar(titles.map((title) => ({ id: title, title, start, end, notes: `Join here: ${link}` })))
  /**
   * Jarn looks into the calendar when it starts, and every half minute. A change while it runs could be announced just
   * before it quits, and then never again.
   */
  async function restartAfter(change: () => unknown): Promise<void> {
    await jarn.quit()
    await change()
    await jarn.start()
  }
  const offered = async () =>
    (await jarn.run<HeadsUp[]>('island.html', 'jarnDaily.listHeadsUps()')).map(({ title }) => title)
  await jarn.person.call('setPermission', { permission: 'calendar', word: 'granted' })
  // The call comes first, since Jarn looks into the calendar soon after this setting.
  await jarn.person.call('setHardware', { inCall: true })
  // The number is how many minutes ahead a meeting is announced.
  await jarn.run('island.html', 'jarnDaily.headsUpMinutes(15)')
  await restartAfter(() => writeMeetings('Design review'))
  await soon(jarn.log).toContain('heads-up held (mic): 1 meeting(s)')
  expect(await offered()).toEqual([])

  // Ending the call releases the meeting that was held back, so holding it must not have counted
  // as telling it.
  await restartAfter(() => jarn.person.call('setHardware', { inCall: false }))
  await soon(jarn.island).toContain('Design review')
  // The island closes again after some seconds, and offers the link whenever it is open.
  await jarn.summon()
  await jarn.press('Join', 'island.html')
  await soon(async () => (await jarn.frontTab())?.url).toBe(link)
  await soon(offered).toEqual([])

  // The first meeting is still in the calendar and still ahead, but was already told. Only the new
  // one may be offered, even after a restart.
  await restartAfter(() => writeMeetings('Design review', 'Budget call'))
  await soon(offered).toEqual(['Budget call'])

  await jarn.person.call('setPermission', { permission: 'reminders', word: 'granted' })
  const views = await jarn.run<ConnectorView[]>(
    'island.html',
    `jarnConnectors.connect('calendar').then(() => jarnConnectors.list())`,
  )
  const { connection } = views.find(({ service }) => service === 'calendar')!
  // Connecting first gives the connection an id to disconnect. The meetings stay in the calendar
  // file, so their absence from the offers and from the plan of the day is due to the disconnected
  // source.
  await jarn.run('island.html', `jarnConnectors.disconnect(${JSON.stringify(connection!.id)})`)
  await jarn.run('island.html', 'jarnDaily.headsUpMinutes(15)')
  await soon(offered).toEqual([])
  await jarn.ask('plan my day')
  // With the meeting, there would be something to go on.
  await soon(jarn.island).toContain("I don't have much to go on yet.")
})
