/*
 * Runs `parseJobAsk` over tables of phrases and checks which become jobs, which steer existing
 * jobs and which are left alone. Most cases share one fixed local time, 9:00 on 10 March 2026, so
 * that "today", "tomorrow" and delays have a stable result. Triggers in the first table are
 * compared through the wording of `describeTrigger`, so a change to that wording fails these cases
 * even when parsing is unchanged. The last two groups use the planner's mode, which accepts more
 * tasks.
 */
import { expect, it } from 'vitest'
import { describeTrigger } from '../job-wording.ts'
import { parseJobAsk } from './parse-job-ask.ts'

/** A Tuesday. */
const now = new Date(2026, 2, 10, 9).getTime()

// The columns are the text, the trigger in words and the task that remains. Several rows form
// pairs that fix a boundary. "every weekday summarise my mail at 8" moves the time into the
// schedule, while "every friday check the trains at 5" leaves it in the task, because the time
// after "trains" belongs to them, and the schedule keeps 9:00. Bare hours are covered too: 8 is
// read as morning and 5 as afternoon.
it.each([
  ['every weekday at 9, summarize my unread email', 'every weekday at 9:00 AM', 'summarize my unread email'],
  ['every weekday at nine summarise my unread mail', 'every weekday at 9:00 AM', 'summarise my unread mail'],
  ['Hey Jarn, can you check my inbox every hour?', 'every hour', 'check my inbox'],
  ['each morning give me the news', 'every day at 8:00 AM', 'give me the news'],
  ['in 5 minutes, check the build', 'once today at 9:05 AM', 'check the build'],
  ['at 3pm, send the invoice to Ben', 'once today at 3:00 PM', 'send the invoice to Ben'],
  ['tomorrow at nine send the invoice to Ben', 'once tomorrow at 9:00 AM', 'send the invoice to Ben'],
  ['at 14 Uhr check the build', 'once today at 2:00 PM', 'check the build'],
  ['back up my documents every night at 1', 'every day at 1:00 AM', 'back up my documents'],
  ['set up a job to check the shop every 2 hours', 'every 2 hours', 'check the shop'],
  ['create a routine that summarises my mail every weekday', 'every weekday at 9:00 AM', 'summarise my mail'],
  ['on the schedule */15 9-17 * * 1-5, check my mail', 'on the schedule */15 9-17 * * 1-5', 'check my mail'],
  [
    'every monday at 10 remind me to send my timesheet',
    'every Monday at 10:00 AM',
    'remind me to send my timesheet',
  ],
  [
    'every day at 9 tell me how many days until Christmas',
    'every day at 9:00 AM',
    'tell me how many days until Christmas',
  ],
  ['every weekday summarise my mail at 8', 'every weekday at 8:00 AM', 'summarise my mail'],
  ['every weekday summarise my mail at half past eight', 'every weekday at 8:30 AM', 'summarise my mail'],
  ['every friday check the trains at 5', 'every Friday at 9:00 AM', 'check the trains at 5'],
  ['every friday remind me at 5 to call Ben', 'every Friday at 5:00 PM', 'remind me to call Ben'],
  [
    'every friday at 9 remind me of the meeting at 3',
    'every Friday at 9:00 AM',
    'remind me of the meeting at 3',
  ],
  ['every day at 5 tell me to stretch', 'every day at 5:00 PM', 'remind me to stretch'],
  ['remind me each Monday to send my timesheet', 'every Monday at 9:00 AM', 'remind me to send my timesheet'],
  ['remind me to take my pills every day at 8', 'every day at 8:00 AM', 'remind me to take my pills'],
  ['set a reminder every day at 8 to take my pills', 'every day at 8:00 AM', 'remind me to take my pills'],
  [
    'when a PDF lands in Downloads, rename it by its title',
    'when a PDF lands in Downloads',
    'rename it by its title',
  ],
  [
    'when a pdf lands in downloads rename it by its title',
    'when a PDF lands in Downloads',
    'rename it by its title',
  ],
  [
    'rename it by its title when a PDF lands in Downloads',
    'when a PDF lands in Downloads',
    'rename it by its title',
  ],
  [
    'when a file is added to my Documents/Scans folder, read it',
    'when a file lands in Documents/Scans',
    'read it',
  ],
  ['when a file lands in /Volumes/My Disk, read it', 'when a file lands in /Volumes/My Disk', 'read it'],
  [
    'whenever something lands in ~/Work/inbox, tell me what it is',
    'when a file lands in ~/Work/inbox',
    'tell me what it is',
  ],
  [
    'when a screenshot appears on my desktop move it to Pictures',
    'when a screenshot lands in Desktop',
    'move it to Pictures',
  ],
  ['let me know when a file lands in the Acme folder', 'when a file lands in Acme', 'let me know'],
])('makes a job of "%s"', (text, trigger, ask) => {
  // Parsing and wording must get the same `now`: "in 5 minutes" is stored as a moment, and is
  // "once today at 9:05 AM" only when seen from 9:00.
  const command = parseJobAsk(text, { now })
  expect(command).toMatchObject({ kind: 'create', draft: { ask } })
  // The check of `kind` narrows the type for the compiler. Any other command yields false, which
  // does not equal the expected wording.
  expect(command?.kind === 'create' && describeTrigger(command.draft.trigger, now)).toBe(trigger)
})

it('tells the kinds of files by their extensions', () => {
  // No `now` is passed, since a folder trigger does not depend on the time.
  const draftOf = (kind: string) => parseJobAsk(`when a ${kind} lands in Downloads, tell me what it is`)
  // "photo" is a kind but no extension itself, so the label stays as it was said.
  // `arrayContaining` lets the list of picture formats grow.
  expect(draftOf('photo')).toMatchObject({
    draft: { trigger: { label: 'photo', extensions: expect.arrayContaining(['jpg', 'heic']) } },
  })
  // "PDF" is itself an extension, so the list is exactly that one, and "new" and "file" stay out
  // of the label.
  expect(draftOf('new PDF file')).toMatchObject({ draft: { trigger: { label: 'PDF', extensions: ['pdf'] } } })
  // `toEqual` would fail on an empty `extensions` list, so this also checks that the field is left
  // out for a kind that has none.
  expect(draftOf('invoice')).toEqual({
    kind: 'create',
    draft: { ask: 'tell me what it is', trigger: { kind: 'folder', folder: 'Downloads', label: 'invoice' } },
  })
})

// The third column is the job as the user named it, article included, not an id. Undefined stands
// for a command without `ref`, while "apply" must carry an empty one.
it.each([
  ['what jobs do I have', 'list', undefined],
  ['show my scheduled jobs', 'list', undefined],
  ['resume the summarize my unread email job', 'resume', 'the summarize my unread email job'],
  ['turn the mail job off', 'pause', 'the mail job'],
  ['switch the mail job back on', 'resume', 'the mail job'],
  ['run the mail job now', 'run', 'the mail job'],
  ['get rid of the mail job', 'delete', 'the mail job'],
  ['yes, keep it', 'confirm', 'it'],
  ['yes please keep it', 'confirm', 'it'],
  ['stop doing that', 'pause', 'that'],
  ['pause it', 'pause', 'it'],
  ['do the rename', 'apply', ''],
  ['Yes, do the move.', 'apply', ''],
])('reads "%s" as "%s"', (text, kind, ref) => {
  // `toEqual` ignores keys that are undefined but not empty strings, so the two kinds of missing
  // name have to be told apart in the table.
  expect(parseJobAsk(text)).toEqual(ref === undefined ? { kind } : { kind, ref })
})

// Each line of the string is one case, and the split also removes the indentation. Many lines are
// near misses of accepted phrases. "read me the news until Christmas" gives the job an end and is
// refused, whereas "how many days until Christmas" above is a plain task. "in 10 minutes remind me
// to call Ben" is refused because a single reminder becomes a job only in the planner's mode.
it.each(
  `every month pay the rent
  every other friday write my timesheet
  every morning I forget my keys
  every hour counts
  in 20 minutes I need to leave
  every day is a new day
  every friday at 4 create a calendar event for drinks
  every morning check my mail and every evening plan my day
  summarise my mail at 9 and at 5 every day
  read me the news every morning except Sundays
  every day at 9 read me the news until Christmas
  every morning at 8 open Safari and at 9 open Slack
  in 10 minutes open Slack and close it in an hour
  every monday at 6 go to the gym
  what's my job
  open the daily
  check flights monday to friday
  email the team that we meet every friday at noon
  at 7 wake me
  schedule a meeting every monday at 9 with Ben
  set an alarm every morning at 7
  in 10 minutes remind me to call Ben
  in 10 minutes, tell me to check the oven
  in 2 hours what time is it in Tokyo
  at 3pm book a table for two
  book a table at 8
  tomorrow at 9 am I free
  on friday at 3 do I have anything
  what does the bus cost every day
  show me my spending every month
  tell me what I eat every day
  why does my mac wake up every night
  how do I back up my mac every night
  I go running every morning
  open every file in the folder
  every text message from Ben can be deleted
  keep that running
  when a meeting starts pause the music
  when an email lands in my inbox, summarise it
  when a picture appears on the screen, describe it
  when I get home turn on the lights
  stop telling me when a file lands in downloads
  every day at 7 I want to go running
  when does the museum open
  when a file is added to the repo what happens
  pause the music
  run the tests
  delete the old screenshots
  delete all my jobs
  find jobs near me
  write a job posting
  apply for the job
  keep going
  cancel the timer
  stop`.split(/\n\s*/),
)('leaves "%s" to others', (text) => {
  expect(parseJobAsk(text, { now })).toBeNull()
})

// "reconcile" does not pass as a command by itself, so the first reading is null. In the planner's
// mode the comma after "9am" sets the task apart, and the command check is skipped.
it('takes any task after the comma from the planner, but no question and no remark', () => {
  const text = 'every weekday at 9am, reconcile the ledger'
  expect([parseJobAsk(text), parseJobAsk(text, { isPlanned: true })]).toMatchObject([
    null,
    { kind: 'create' },
  ])
  // `isOrder` turns remarks away before it looks at `isExplicit`, so the planner's mode does not
  // let them through.
  expect(parseJobAsk('every weekday at 9am, what is on?', { isPlanned: true })).toBeNull()
})

// The planner's mode keeps the command check out of the way, so that the nulls come from the
// second schedule. The task is split at commas and at "only", and a part such as "on weekdays"
// that parses as a schedule rules the job out. "only tell me the news" has no such part and stays
// whole.
it.each([
  ['every hour, only on weekdays, check the shop', null],
  ['every hour, check the shop, weekdays only', null],
  ['every weekday at 9am, only tell me the news', 'only tell me the news'],
  ['every hour, tell me only if the price is under 50', 'tell me only if the price is under 50'],
  [
    'every sunday, list my meetings for Monday, Tuesday and Friday',
    'list my meetings for Monday, Tuesday and Friday',
  ],
])('reads "%s" with the task %j, because a job has one schedule', (text, ask) => {
  const command = parseJobAsk(text, { now, isPlanned: true })
  // Anything but a new job is compared as it is, so a row with null also fails when the text is
  // taken for a steering command.
  expect(command?.kind === 'create' ? command.draft.ask : command).toBe(ask)
})
