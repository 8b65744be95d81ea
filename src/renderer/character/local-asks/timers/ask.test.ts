/*
 * Checks what `parseTimerAsk` makes of whole sentences, with the current time passed in so that no
 * result hangs on the real clock. The first table covers timers, cancelling, status and reminders
 * after a duration, along with asks that must give null. The second puts one time phrase before
 * and after the same title and expects the same due time. The third checks where a title ends and
 * its time begins, including times that the user takes back. The last two rely on the New York
 * time zone that is set before the tests run.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { parseTimerAsk } from './ask.ts'

const MINUTE = 60_000
/**
 * A fixed 24 hours, which suits durations: "in two weeks" is 14 of these from now. The later
 * tables use dates on the wall clock instead, where a day may be shorter.
 */
const DAY = 24 * 60 * MINUTE

// The parser works out clock times in the local zone, and the date strings below name no zone
// either, so both sides must use the same one. The tables are built before this hook runs. That is
// why they hold plain strings, which become dates only inside the tests; a date built in a row
// would use the zone of the machine.
beforeAll(() => void vi.stubEnv('TZ', 'America/New_York'))
// Puts the real time zone back, so that tests run later in the same process don't inherit this
// one.
afterAll(() => void vi.unstubAllEnvs())

// A null row is as strict as the others: the sentence must not be read as a timer at all. "Set a
// timer for 5" means 5 minutes, but "set an alarm for 7" gives null, since 7 may be a time of day.
// "20 or 30 minutes" names no single duration, and "remind me to call Robin at 6" after a timer is
// a second ask. The comma in "1,200 seconds" groups thousands, so with the hour it makes 60 + 20 =
// 80 minutes, while "2,5 minutes" is not read. A correction keeps the unit in "2 hours, no, 3",
// yet "an hour, no, ten" means 10 minutes.
test.each([
  ['Hey Jarn, set a timer for twenty-five minutes, please.', { kind: 'timer-set', durationMs: 25 * MINUTE }],
  [
    'start a 10-minute timer for the Pasta',
    { kind: 'timer-set', durationMs: 10 * MINUTE, label: 'the Pasta' },
  ],
  ['set an egg timer for a couple of minutes', { kind: 'timer-set', durationMs: 2 * MINUTE, label: 'egg' }],
  [
    'set another timer for the eggs for three quarters of an hour',
    { kind: 'timer-set', durationMs: 45 * MINUTE, label: 'the eggs' },
  ],
  ['set a 5 minute tea timer', { kind: 'timer-set', durationMs: 5 * MINUTE, label: 'tea' }],
  ['set a timer to go off in 5 minutes', { kind: 'timer-set', durationMs: 5 * MINUTE }],
  ['set a timer that goes off in 1h30m', { kind: 'timer-set', durationMs: 90 * MINUTE }],
  [
    'set a timer for five minutes for the 3 minute eggs',
    { kind: 'timer-set', durationMs: 5 * MINUTE, label: 'the 3 minute eggs' },
  ],
  ['set a new timer for 10 minutes', { kind: 'timer-set', durationMs: 10 * MINUTE }],
  ['now start a countdown timer for 10 minutes', { kind: 'timer-set', durationMs: 10 * MINUTE }],
  ['set a timer for another 10 minutes', { kind: 'timer-set', durationMs: 10 * MINUTE }],
  ['can you set a 10 minute timer for me?', { kind: 'timer-set', durationMs: 10 * MINUTE }],
  ['set a timer for 5', { kind: 'timer-set', durationMs: 5 * MINUTE }],
  ['set a timer for half a minute', { kind: 'timer-set', durationMs: 0.5 * MINUTE }],
  ['set a timer for 1 hour 30', { kind: 'timer-set', durationMs: 90 * MINUTE }],
  ['set a timer for an hour and a quarter', { kind: 'timer-set', durationMs: 75 * MINUTE }],
  ['set a timer for 30 minutes from now', { kind: 'timer-set', durationMs: 30 * MINUTE }],
  ['set a timer for lunch in 10 minutes', { kind: 'timer-set', durationMs: 10 * MINUTE, label: 'lunch' }],
  [
    'set a timer for 20 minutes to check the oven',
    { kind: 'timer-set', durationMs: 20 * MINUTE, label: 'to check the oven' },
  ],
  [
    'set a 20 minute timer and remind me to check the oven',
    { kind: 'timer-set', durationMs: 20 * MINUTE, label: 'check the oven', reminder: true },
  ],
  ['can I have a 5 minute timer?', { kind: 'timer-set', durationMs: 5 * MINUTE }],
  ['set an alarm for 10 minutes from now', { kind: 'timer-set', durationMs: 10 * MINUTE }],
  ['set a timer for an hour, no, ten', { kind: 'timer-set', durationMs: 10 * MINUTE }],
  ['set a timer for 2 hours, no, 3', { kind: 'timer-set', durationMs: 180 * MINUTE }],
  ['actually, set a timer for just 10 minutes', { kind: 'timer-set', durationMs: 10 * MINUTE }],
  ['remind me to install Python 3.12 tomorrow', null],
  ['set an alarm for 7', null],
  ['set an alarm for ten minutes to six', null],
  ['set a timer for 5 minutes and remind me to call Robin at 6', null],
  ['set a timer for 5 - 10 minutes', null],
  ['set a timer for 1 hour and remind me in 30 minutes', null],
  [
    'Set a 5 minute timer for the eggs. Thanks!',
    { kind: 'timer-set', durationMs: 5 * MINUTE, label: 'the eggs' },
  ],
  ['turn off reminders', null],
  ['set a timer for 20 or 30 minutes', null],
  ['set a timer for one hundred twenty minutes', null],
  ['set a timer for every 20 minutes', null],
  ['set a recurring timer for 20 minutes', null],
  ['remind me in ten minutes', { kind: 'timer-set', durationMs: 10 * MINUTE }],
  ['timer for 1 hour and 1,200 seconds', { kind: 'timer-set', durationMs: 80 * MINUTE }],
  ['timer for an hour and a half', { kind: 'timer-set', durationMs: 90 * MINUTE }],
  ['timer for two and a half minutes', { kind: 'timer-set', durationMs: 2.5 * MINUTE }],
  [
    'remind me to stretch in half an hour',
    { kind: 'remind', title: 'stretch', durationMs: 30 * MINUTE, dueAt: 30 * MINUTE, local: true },
  ],
  [
    'remind me in 2h to call Ben',
    { kind: 'remind', title: 'call Ben', durationMs: 120 * MINUTE, dueAt: 120 * MINUTE, local: false },
  ],
  [
    'remind me to renew the ticket in two weeks',
    {
      kind: 'remind',
      title: 'renew the ticket',
      durationMs: 14 * DAY,
      dueAt: 14 * DAY,
      local: false,
    },
  ],
  ['cancel the pasta timer', { kind: 'timer-cancel', all: false, name: 'pasta' }],
  ['turn the timer off', { kind: 'timer-cancel', all: false }],
  ['cancel the other timer', null],
  [
    'cancel the reminder to call Robin',
    { kind: 'timer-cancel', all: false, name: 'call Robin', reminder: true },
  ],
  ['cancel my timer for now', { kind: 'timer-cancel', all: false }],
  ['cancel the timer for the pasta', { kind: 'timer-cancel', all: false, name: 'pasta' }],
  ['stop the current timer', { kind: 'timer-cancel', all: false }],
  ['cancel both of my timers', { kind: 'timer-cancel', all: true }],
  ['stop all my timers', { kind: 'timer-cancel', all: true }],
  ['how long is left on my timer?', { kind: 'timer-status' }],
  ['how long until the timer goes off?', { kind: 'timer-status' }],
  ['when does my timer go off?', { kind: 'timer-status' }],
  ['is the timer done yet?', { kind: 'timer-status' }],
  ['how long do I have left?', { kind: 'timer-status' }],
  ['how long have I left?', { kind: 'timer-status' }],
  ['what timers do I have?', { kind: 'timer-status' }],
  ['add a 5 minute timer to my website', null],
  ['set a timer for ten minutes, no, twelve minutes', { kind: 'timer-set', durationMs: 12 * MINUTE }],
  ['Set a timer for ten minutes. No, wait, twelve.', { kind: 'timer-set', durationMs: 12 * MINUTE }],
  ['set a timer for, um, about ten minutes or so', { kind: 'timer-set', durationMs: 10 * MINUTE }],
  ['set a timer for five, sorry, an hour and a half', { kind: 'timer-set', durationMs: 90 * MINUTE }],
  [
    'set a ten minute timer for the pasta, no, make it twelve',
    { kind: 'timer-set', durationMs: 12 * MINUTE, label: 'the pasta' },
  ],
  [
    'set a ten minute timer for the pasta and a five minute one for the eggs',
    {
      kind: 'timers-set',
      timers: [
        { kind: 'timer-set', durationMs: 10 * MINUTE, label: 'the pasta' },
        { kind: 'timer-set', durationMs: 5 * MINUTE, label: 'the eggs' },
      ],
    },
  ],
  [
    'start a timer for the pasta, 9 minutes, and one for the tea, 4 minutes',
    {
      kind: 'timers-set',
      timers: [
        { kind: 'timer-set', durationMs: 9 * MINUTE, label: 'the pasta' },
        { kind: 'timer-set', durationMs: 4 * MINUTE, label: 'the tea' },
      ],
    },
  ],
  [
    'set a timer for 5 minutes and one for 10 minutes',
    {
      kind: 'timers-set',
      timers: [
        { kind: 'timer-set', durationMs: 5 * MINUTE },
        { kind: 'timer-set', durationMs: 10 * MINUTE },
      ],
    },
  ],
  ['set a 25 minute timer then a 5 minute timer for a break', null],
  ['set a ten minute timer for the pasta and another for a walk', null],
  ['set a ten minute timer for the pasta and another one for the eggs', null],
  ['set a ten minute timer for the pasta then open Notes', null],
  ['remind me that the meeting is at 5', null],
  ['remind me to pack for tomorrow', null],
  ['set a timer for 0 minutes', null],
  ['how do I set a timer for 5 minutes', null],
  ['remind me to water the plants every monday at 9', null],
  ['remind me to read chapter 5', null],
  ['set a timer for seventy-five minutes', { kind: 'timer-set', durationMs: 75 * MINUTE }],
  ['set a timer for 5 minutes for rice and 10 for beans', null],
  ['remind me to pay rent on the 1st at 9', null],
  ['remind me to pay rent on 3 January at 9am', null],
  ['remind me at 9 to pay rent next month', null],
  ['remind me to call Ben the day after tomorrow at 9', null],
  ['remind me to tell Ben the call is at 3pm', null],
  ['remind me to water the plants on Saturday and Sunday', null],
  ['remind me to take my pills at 8am and 8pm', null],
  ['remind me in 20 minutes to check the oven and in 40 minutes to switch it off', null],
  ['remind me to feed the cat at 9 and lock up at 10', null],
  ['remind me tomorrow to take my pills at 8am and 8pm', null],
  ['remind me to call Ben on 12/3 at 9', null],
  ['remind me at 5 to vote, also remind me at 6 to cook', null],
  ['remind me at 5 to vote and set a timer for 10 minutes', null],
  ['remind me tomorrow to pack and on Friday to leave', null],
  ['remind me about this tomorrow', null],
  ['remind me in an hour to read it', null],
  ['Remind me at 5 to vote. And text Tom.', null],
  [
    'remind me in an hour to call Dr. Lee',
    { kind: 'remind', title: 'call Dr. Lee', durationMs: 60 * MINUTE, dueAt: 60 * MINUTE, local: false },
  ],
  ['remind me to pay rent at the end of the month at 9', null],
  ['set a timer for 2,5 minutes', null],
  ['Just set a timer for 5 minutes, thanks!', { kind: 'timer-set', durationMs: 5 * MINUTE }],
  [
    'set a timer for 5 minutes, for bread and butter for the kids',
    { kind: 'timer-set', durationMs: 5 * MINUTE, label: 'bread and butter for the kids' },
  ],
])('reads %j', (ask, expected) => {
  // With a current time of 0, `dueAt` equals `durationMs`, so the rows can give both as the same
  // product. The limit for `local` is strict: half an hour is below 60 minutes and gives true,
  // while exactly one hour gives false. `toEqual` also fails on a key that a row leaves out, so a
  // row without `label` proves that no stray words, such as "for me" or "or so", ended up in one.
  // A null row needs a real null, not undefined.
  expect(parseTimerAsk(ask, 0)).toEqual(expected)
})

// 7 March 2026 is a Saturday. In New York the clocks go forward in the night after it.
test.each([
  ['09:00', 'at 5', '07T17:00'],
  ['09:00', 'at 8', '07T20:00'],
  ['21:00', 'at 8', '08T08:00'],
  ['18:00', 'at 5 p.m.', '08T17:00'],
  ['09:00', 'at midnight', '08T00:00'],
  ['09:00', 'tomorrow at midnight', '08T00:00'],
  ['09:00', 'tomorrow night at 12', '09T00:00'],
  ['09:00', 'tonight at 1', '08T01:00'],
  ['00:10', 'tonight at 1', '07T01:00'],
  ['01:10', 'tonight at 1', '08T01:00'],
  ['09:00', 'tonight at 9:30', '07T21:30'],
  ['09:00', 'tomorrow', '08T09:00'],
  ['09:00', 'tomorrow evening', '08T19:00'],
  ['09:00', '6 tomorrow morning', '08T06:00'],
  ['09:00', 'tomorrow morning at 12', '08T12:00'],
  ['09:00', 'at 12 in the morning', '08T00:00'],
  ['12:00', 'tomorrow at 9 in the morning', '08T09:00'],
  ['12:00', 'at 9 in the morning', '08T09:00'],
  ['12:00', '6 in the evening on friday', '13T18:00'],
  ['01:00', 'at 2 at night', '07T02:00'],
  ['09:00', 'next saturday at 13:00', '14T13:00'],
  ['09:00', 'at half past nine', '07T09:30'],
  ['09:00', 'a quarter to 9', '07T20:45'],
  ['09:00', 'at quarter to one', '07T12:45'],
  ['09:00', 'at five past 8 pm', '07T20:05'],
  ['09:00', 'at nine thirty tomorrow', '08T09:30'],
  ['09:00', 'ten to five tomorrow', '08T16:50'],
  ['09:00', 'today at 8am', null],
  ['09:00', 'at 13pm', null],
])('at %s, a reminder %j is due on %s', (time, when, due) => {
  // The time in a row is the wall clock on that Saturday. A bare hour means its next turn: at
  // 09:00 "at 8" is 20:00 the same day, and at 21:00 it is 08:00 on Sunday.
  const now = new Date(`2026-03-07T${time}`).getTime()
  // A null in the row stays null here and in `expected`. Sunday's dates fall after the clock
  // change, so "tomorrow" said at 09:00 is due at 09:00 again, only 23 hours later. Adding 24
  // hours would give 10:00.
  const dueAt = due && new Date(`2026-03-${due}`).getTime()
  // A reminder for a time of day has no `durationMs`, and its `local` is false however near it is.
  // "Tonight at 1" said at 00:10 is only 50 minutes away and still gives false.
  const expected = dueAt && { kind: 'remind', title: 'call Ben', dueAt, local: false }
  // With the time first, what follows "to" is the title.
  expect(parseTimerAsk(`remind me ${when} to call Ben`, now)).toEqual(expected)
  // With the time last, the title must stop as early as it can. For "call Ben tomorrow at
  // midnight", the time has to take "tomorrow" too, or the title would become "call Ben tomorrow".
  expect(parseTimerAsk(`remind me to call Ben ${when}`, now)).toEqual(expected)
})

// A row may leave out its third value, and the title is then "call Ben". In "tomorrow to call Ben
// at 5" the day and the clock stand on both sides of the title and are joined to 17:00 on Sunday.
// With "about the call at 5" the clock stays in the title, and the reminder falls at 09:00. A
// number after a word such as "chapter" or "pay" belongs to the title, unless "at" or "pm" marks
// it as a time: "read chapter 5 tomorrow" is due at 09:00, but "read at 5 tomorrow" at 17:00.
test.each([
  ['remind me tomorrow to call Ben at 5', '08T17:00'],
  ['remind me tomorrow to call Ben at 9 in the evening', '08T21:00'],
  ['remind me on friday to call Ben at noon', '13T12:00'],
  ["remind me at five no six o'clock to call Ben", '07T18:00'],
  ['remind me to call Ben at half past five, I mean six', '07T18:00'],
  ['remind me at five to call Ben, no, at six', '07T18:00'],
  ['remind me to call Ben tomorrow, no, on Friday at nine', '13T09:00'],
  ['remind me tomorrow at nine, uh, no, ten to call Ben', '08T10:00'],
  ['remind me at 5 to buy two lemons, no, three', '07T17:00', 'buy two lemons no three'],
  ['remind me at 5 to buy two lemons, no, at six', '07T18:00', 'buy two lemons'],
  ['remind me in an hour to buy two lemons, no, two hours', '07T11:00', 'buy two lemons'],
  ['remind me tomorrow to say no at 5', '08T17:00', 'say no'],
  ['remind me tomorrow about the call at 5', '08T09:00', 'the call at 5'],
  ['remind me to move the call to 5 tomorrow', '08T09:00', 'move the call to 5'],
  ['remind me to buy two tomorrow', '08T09:00', 'buy two'],
  ['remind me to read chapter 5 tomorrow', '08T09:00', 'read chapter 5'],
  ['remind me to read at 5 tomorrow', '08T17:00', 'read'],
  ['remind me to read 5pm tomorrow', '08T17:00', 'read'],
  ['remind me to pay 4.30 tomorrow', '08T09:00', 'pay 4.30'],
  ['remind me to call Ben 4.30pm tomorrow', '08T16:30', 'call Ben'],
  ['remind me to call Ben on Friday in the evening', '13T19:00'],
  ['remind me to call Ben in the morning', '08T09:00'],
  ['remind me in the afternoon to call Ben', '07T15:00'],
  ['remind me to call Ben around 4.30', '07T16:30'],
  ['remind me to call Ben this Friday', '13T09:00'],
  ['remind me to have lunch with May at noon', '07T12:00', 'have lunch with May'],
  ['remind me at 5 to call Ben and May today', '07T17:00', 'call Ben and May today'],
  ['remind me to put the keys on the list at 5', '07T17:00', 'put the keys on the list'],
  ['remind me tomorrow to say thank you', '08T09:00', 'say thank you'],
  ['remind me to write "call Ben" tomorrow', '08T09:00', 'write "call Ben"'],
  ['remind me at 5 to pack for Friday', '07T17:00', 'pack for Friday'],
  [
    'remind me in an hour to join the call at 3 and take notes',
    '07T10:00',
    'join the call at 3 and take notes',
  ],
  ['remind me in an hour to call Ben on Friday', '07T10:00', 'call Ben on Friday'],
])('tells when a reminder is due from its title: %s', (ask, due, title = 'call Ben') => {
  // Rows give only the day and the time, so a due time can't leave March 2026.
  const dueAt = new Date(`2026-03-${due}`).getTime()
  // Saturday at 09:00 is the start for each row. Friday is therefore the 13th, six days on, and
  // "in an hour" is 10:00. In "in an hour to buy two lemons, no, two hours" the second duration
  // counts, which makes it 11:00.
  const now = new Date('2026-03-07T09:00').getTime()
  // Compares only these three keys. Rows with "in an hour" also get a `durationMs`, and the one
  // with "about the call" gets a `topic`, which `toEqual` would reject.
  expect(parseTimerAsk(ask, now)).toMatchObject({ kind: 'remind', title, dueAt })
})
