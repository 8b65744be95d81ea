/*
 * Pins down which everyday sentences `readLocalAsk` answers from the calendar, contacts, notes,
 * files and reminders, and which it must leave with null. `takeTimeSpan` is tested first and by
 * itself, because the calendar and file readers cut the time out of an ask before they match their
 * patterns against the rest. The tables after it take one source at a time, and the last holds
 * near misses. Each call gets a fixed clock, so no result depends on the day of the run, and dates
 * are both built and printed in local time.
 */
import { expect, it } from 'vitest'
import type { ContactAsk } from './contact-ask.ts'
import { readLocalAsk } from './local-ask.ts'
import { takeTimeSpan } from './time-span.ts'

/** A Monday. */
const NOW = new Date(2026, 11, 28, 10).getTime()

/**
 * Midnight on 5 January becomes "5.1. 0h". Year and minutes are left out, so the tables say
 * nothing about them.
 */
const shortTime = (at: number) => {
  const date = new Date(at)
  // `getMonth` counts from 0: December is 11 and prints as 12.
  return `${date.getDate()}.${date.getMonth() + 1}. ${date.getHours()}h`
}

// The end of a span is exclusive: "today" stops at the midnight where tomorrow starts. A bare
// clock time is a point, with `from` equal to `to`. At 10h, "at 8" has passed for the morning and
// so means 20h, while an explicit "am" keeps 9h even though it is over. In "from 11 to 1" the end
// must follow the start, hence 13h. Weeks begin on Monday, and a clock set to 28 December makes
// many of the spans cross into the new year.
it.each([
  ['today', '28.12. 0h', '29.12. 0h'],
  ['tonight', '28.12. 18h', '29.12. 0h'],
  ['tomorrow morning', '29.12. 0h', '29.12. 12h'],
  ['on Tuesday', '29.12. 0h', '30.12. 0h'],
  ['next Tuesday', '29.12. 0h', '30.12. 0h'],
  ['next Thursday afternoon', '31.12. 12h', '31.12. 18h'],
  ['Thursday next week', '7.1. 0h', '8.1. 0h'],
  ['this weekend', '2.1. 0h', '4.1. 0h'],
  ['next weekend', '9.1. 0h', '11.1. 0h'],
  ['next week', '4.1. 0h', '11.1. 0h'],
  ['in March', '1.3. 0h', '1.4. 0h'],
  ['on the 5th', '5.1. 0h', '6.1. 0h'],
  ['March 5', '5.3. 0h', '6.3. 0h'],
  ['in two weeks', '11.1. 0h', '12.1. 0h'],
  ['tomorrow between 2 and 4', '29.12. 14h', '29.12. 16h'],
  ['Friday after lunch', '1.1. 12h', '2.1. 0h'],
  ['tomorrow morning from 7 to 9', '29.12. 7h', '29.12. 9h'],
  ['tomorrow morning from 11 to 1', '29.12. 11h', '29.12. 13h'],
  ['at 8', '28.12. 20h', '28.12. 20h'],
  ['today at 9', '28.12. 21h', '28.12. 21h'],
  ['today at 9 am', '28.12. 9h', '28.12. 9h'],
])('reads "%s" as the time from %s to %s', (text, from, to) => {
  const { rest, span } = takeTimeSpan(text, NOW)
  // An empty `rest` shows that small words such as "on" and "in" were taken along with the time.
  // Left behind, they would get in the way of patterns anchored at both ends.
  expect([rest, shortTime(span!.from), shortTime(span!.to)]).toEqual(['', from, to])
})

// Without a day, the next fitting hour wins, though not simply the nearest on a twelve-hour clock:
// at 14:10, "at 11" is 11h tomorrow rather than 23h today, and at 16:10, "at 3" is 15h tomorrow
// rather than 3h. "At 9" flips from 21h today to 9h tomorrow once 21h is past.
it.each([
  ['at 11', 14, '29.12. 11h'],
  ['at 11 am', 14, '29.12. 11h'],
  ['at 3', 16, '29.12. 15h'],
  ['at 9', 20, '28.12. 21h'],
  ['at 9', 22, '29.12. 9h'],
  ['between 9 and 11', 14, '29.12. 9h'],
  ['after 9', 14, '28.12. 21h'],
])('looks ahead for a time without a day: "%s" at %i:10 begins %s', (text, hour, from) => {
  const { span } = takeTimeSpan(text, new Date(2026, 11, 28, hour, 10).getTime())
  expect(shortTime(span!.from)).toBe(from)
})

// "Sun", "may" and "1999" could each pass for a day, a month or a year. The text must come back
// unchanged and without a span.
it('takes no time from words that only look like one', () => {
  for (const text of ['what about the sun room', 'may I sit here', 'the 1999 report'])
    expect(takeTimeSpan(text, NOW)).toEqual({ rest: text })
  // With "back", as `readFileAsk` passes it, a weekday lies in the past. As the clock already
  // stands on a Monday, the result is the one a week earlier, not today.
  expect(shortTime(takeTimeSpan('on monday', NOW, 'back').span!.from)).toBe('21.12. 0h')
})

const CALENDAR = {
  list: `What's on my calendar today? | what do I have today | what have I got on tomorrow | do I have anything on Thursday |
    any meetings today? | what meetings do I have this week | show me my schedule for next week | what does my day look like |
    how does my week look | what am I doing this weekend | what's today's schedule | read me tomorrow's agenda |
    Hey Jarn, what's on my calendar this weekend please | any plans tonight? | what's happening on my calendar next week |
    what does next week look like | who am I meeting today | where do I have to be at 3 | anything on my calendar Friday?`,
  free: `am I free tomorrow at 3 | am I busy next Thursday afternoon | do I have time tomorrow morning | when am I free tomorrow |
    is my afternoon free`,
  count: 'how many meetings do I have today | how many appointments have I got this week',
  next: `what's my next meeting | when is my next appointment | where is my next meeting | what do I have next`,
  first: 'what time is my first meeting tomorrow | what time do I start tomorrow',
  find: `when is my dentist appointment | when's the dentist | when do I see the dentist | what time is the standup |
    when is my meeting with Mara | when is my flight to Oslo | do I have a dentist appointment this week | where is my lunch with Ben | when am I meeting Ben | am I meeting Mara tomorrow`,
}
// The split also swallows the line breaks and indentation around each bar, so asks can wrap freely
// in the template strings.
it.each(Object.entries(CALENDAR).flatMap(([want, asks]) => asks.split(/\s*\|\s*/).map((ask) => [ask, want])))(
  'asks the calendar for "%s"',
  (ask, want) => {
    // A partial match: span, words and kind may be present and are not compared.
    expect(readLocalAsk(ask, NOW)).toMatchObject({ source: 'calendar', want })
  },
)

// Apostrophes may be missing, as in "whats maras number". "My mum" is reduced to "mum", and "the
// plumber" passes only because the role is in `KNOWN_BY_ROLE`. "Find Mara" alone fits no form with
// a field, so once "in my contacts" is cut off, `LISTED` supplies the name and the field becomes
// "all".
it.each([
  ["What's Mara's phone number?", 'mara phone'],
  ['whats maras number', 'mara phone'],
  ["Mara's number", 'mara phone'],
  ['what is the phone number of Mara', 'mara phone'],
  ['do you have a number for Ben', 'ben phone'],
  ["give me Ben Okafor's email address", 'ben okafor email'],
  ["what's my mum's number", 'mum phone'],
  ["what's the plumber's number", 'plumber phone'],
  ['where does Mara live', 'mara address'],
  ["when is Mara's birthday", 'mara birthday'],
  ['find Mara in my contacts', 'mara all named'],
  ["what's Mara's number in my contacts", 'mara phone named'],
  ["when is Mara's birthday according to my contacts", 'mara birthday named'],
])('asks the contacts for "%s"', (ask, wanted) => {
  const { name, field, namesContacts } = readLocalAsk(ask, NOW) as ContactAsk
  // The suffix checks both ways: an ask that doesn't mention the contacts must not carry
  // `namesContacts`, since its answer may lie on the web.
  expect(`${name} ${field}${namesContacts ? ' named' : ''}`).toBe(wanted)
})

it.each([
  ['What did I note about the garden?', 'garden'],
  ['what did I write down about Mara', 'mara'],
  ['do I have a note about the garden', 'garden'],
  ['find my note on the spare key', 'spare key'],
  ["what's in my shopping note", 'shopping', true],
  ['search my notes for beans', 'beans'],
  ['what do my notes say about the garden', 'garden'],
  ['what does my note about the garden say', 'garden'],
])('asks the notes for "%s"', (ask, words, inTitle?: boolean) => {
  // An exact match, so an `inTitle` on an ask whose row lacks the third value fails the test.
  expect(readLocalAsk(ask, NOW)).toEqual({
    source: 'notes',
    words: words.split(' '),
    ...(inTitle && { inTitle }),
  })
})

// Plain "file" maps to no kind, so only the words or dates remain. A screenshot is an image that
// also gets the word "screenshot", which `askOf` adds from the noun. Anything with "download" in
// it gets the date "added" unless a verb says otherwise. "Word documents from last week" has no
// words, date or `latest`, so it is accepted only because a span was read.
it.each([
  ['Find the insurance PDF', { words: ['insurance'], kind: 'pdf' }],
  ["where's the budget spreadsheet", { words: ['budget'], kind: 'sheet' }],
  ['find my resume', { words: ['resume'] }],
  ['where did I save the lease contract pdf', { words: ['lease', 'contract'], kind: 'pdf' }],
  ['find the file called travel plan', { words: ['travel', 'plan'] }],
  ["I'm looking for a document called Budget", { words: ['budget'], kind: 'doc' }],
  ['show me the PDFs I downloaded today', { kind: 'pdf', date: 'added', downloads: true }],
  ['where is the presentation I worked on yesterday', { kind: 'slides', date: 'modified' }],
  ["show me yesterday's screenshots", { words: ['screenshot'], kind: 'image' }],
  ['my latest screenshot', { words: ['screenshot'], kind: 'image', latest: true }],
  ['what did I download today', { date: 'added', downloads: true }],
  ['find the letter to my landlord', { words: ['landlord'], kind: 'doc' }],
  ['find Budget.csv', { words: ['budget.csv'] }],
  ["where's the file called budget.xlsx", { words: ['budget.xlsx'] }],
  ['Find the newest PDF in my downloads', { kind: 'pdf', date: 'added', downloads: true, latest: true }],
  ['what was the last file I opened', { date: 'used', latest: true }],
  ['find the taxes folder', { words: ['taxes'], kind: 'folder' }],
  ['find the folder with the tax letters', { words: ['tax', 'letters'], kind: 'folder' }],
  ['find the pdf files in Downloads', { kind: 'pdf', date: 'added', downloads: true }],
  ['find word documents from last week', { kind: 'doc' }],
  ['find the docs I edited yesterday', { kind: 'doc', date: 'modified' }],
])('asks the files for "%s"', (ask, wanted) => {
  // The span is taken out because its timestamps belong to the tests above; what is left must
  // match exactly, so an unexpected field fails.
  const { span: _span, ...read } = readLocalAsk(ask, NOW) as { span?: object }
  expect(read).toEqual({ source: 'files', ...wanted })
})

it.each([
  'what are my reminders',
  'do I have any reminders today',
  'show my reminders for tomorrow',
  "what's on my reminders list",
  "what's due today",
  'what did I ask you to remind me about',
])('asks the reminders for "%s"', (ask) => {
  // For null, `?.` yields undefined, and the case fails on the comparison instead of throwing.
  expect(readLocalAsk(ask, NOW)?.source).toBe('reminders')
})

const OTHERS = `what's in my diary | add lunch with Ben to my calendar | move my meeting to 3 | open my calendar | open Reminders | cancel my dentist appointment |
  schedule a meeting with Ben tomorrow | remind me to call Mara tomorrow | delete my reminders | note that the garden needs water |
  write a note about the garden | open the insurance pdf | delete the insurance pdf | summarize the insurance pdf |
  find the insurance pdf and email it to Mara | find the budget doc in Google Drive | find the pdf Mara emailed me |
  what's my schedule in Outlook | what's the weather tomorrow | what's on tomorrow | when is Easter | when is the concert in the park |
  when is my package coming | when is my flight landing | when is my flight from Oslo | what's the news today | how many meetings does Ben have |
  what's Ben doing today | what did Anna announce today | what's Apple support's phone number | what's my phone number |
  what's the phone number of the white house | what's my ip address | what's the number of planets | who is Mara |
  find a restaurant near me | find pictures of cats | find flights to Oslo | find big files | find the save button | find a movie for tonight |
  find my phone | where is my car | find and replace in the document | find the React docs | I need a presentation about bees |
  what files are in this folder | what's on my screen | what's next | what time is it |
  Show me the insurance PDF | show me the files in Downloads | find my slides for Monday | the blue folder | weekly sales numbers |
  When is my flight? Tomorrow at 9. | find the doc called launch plan in Tracker | find my notes from today | read my last note | am I meeting anyone tomorrow | do I have a meeting with anyone tomorrow | do I have a meeting now |
  I have a meeting at 8 | I'm busy today | I have a lot on my calendar | what did I work on yesterday | do I have a fever | do I have mail | what are you doing today`
it.each(OTHERS.split(/\s*\|\s*/))('leaves "%s" to others', (ask) => {
  // Null means that no local source claims the ask, so one reader accepting it is enough to fail.
  expect(readLocalAsk(ask, NOW)).toBeNull()
})
