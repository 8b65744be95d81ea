/*
 * Checks the path from a spoken phrase to a schedule and from a schedule to its next run, along
 * with the smaller readers of times, delays and cron fields. The cases that depend on the present
 * use one fixed local time, so results don't vary with the day of the test run.
 */
import { expect, it } from 'vitest'
import { splitWhen } from '../../asks/times/when.ts'
import { describeTrigger, type JobSchedule } from '../job-wording.ts'
import { cronField, parseCron } from './cron.ts'
import { nextRunAfter } from './next-run.ts'
import { parseOnceClockAt, parseOnceDelayMs, parseSchedule, parseTime } from './schedule-phrases.ts'

/** A Tuesday. */
const NOW = new Date(2026, 2, 10, 9).getTime()
/**
 * Shares the month of `NOW` (index 2 is March) and is local time too, so expected moments hold in
 * whatever zone the tests run.
 */
const at = (day: number, hour: number, minute = 0) => new Date(2026, 2, day, hour, minute).getTime()

// "Friday night at 1" moves day 5 to (5 + 1) % 7 = 6, Saturday, while at 11 it stays on Friday.
it.each([
  ['every weekday at 9', 'every weekday at 9:00 AM'],
  ['every weekday at nine thirty', 'every weekday at 9:30 AM'],
  ['Every  business day at 17:00', 'every weekday at 5:00 PM'],
  ['monday to friday at 8:30', 'every weekday at 8:30 AM'],
  ['from monday to friday at 17h30', 'every weekday at 5:30 PM'],
  ['every working day at 8 Uhr', 'every weekday at 8:00 AM'],
  ['every day at 0600', 'every day at 6:00 AM'],
  ['at 9 every weekday', 'every weekday at 9:00 AM'],
  ['9am every day', 'every day at 9:00 AM'],
  ['every day', 'every day at 9:00 AM'],
  ['each morning', 'every day at 8:00 AM'],
  ['every morning at half past six', 'every day at 6:30 AM'],
  ['every evening', 'every day at 6:00 PM'],
  ['nightly', 'every day at 9:00 PM'],
  ['every night at 1', 'every day at 1:00 AM'],
  ['every night at 12', 'every day at 12:00 AM'],
  ['every friday night at 1', 'every Saturday at 1:00 AM'],
  ['every friday night at 11', 'every Friday at 11:00 PM'],
  ['every monday and wednesday at 10am', 'every Monday and Wednesday at 10:00 AM'],
  ['mondays at 8 p m', 'every Monday at 8:00 PM'],
  ['every sat and sun at 10', 'every weekend day at 10:00 AM'],
  ['weekly on mondays', 'every Monday at 9:00 AM'],
  ['hourly', 'every hour'],
  ['every 3 hours', 'every 3 hours'],
  ['every half hour', 'every 30 minutes'],
  ['every hour and a half', 'every 90 minutes'],
])('reads "%s" as "%s"', (phrase, words) => {
  // A refused phrase gives null, which then fails the comparison without reaching
  // `describeTrigger`.
  const schedule = parseSchedule(phrase)
  expect(schedule && describeTrigger({ kind: 'clock', schedule })).toBe(words)
})

// "Every minute" falls below the five-minute minimum, and "monday at 9" lacks a word that makes it
// repeat.
it.each([
  'every',
  'every month',
  'every week',
  'every 2 days',
  'every 2 weeks',
  'every other friday',
  'every second monday',
  'every money',
  'every minute',
  'every hour at 5',
  'every day at 25',
  'every day at 9 and 5',
  'every morning and evening',
  'monday at 9',
])('refuses "%s"', (phrase) => {
  expect(parseSchedule(phrase)).toBeNull()
})

// Matched loosely, since the result may also carry `isNextDay`.
it.each([
  ['3', 15, 0],
  ['03:00', 3, 0],
  ['7', 7, 0],
  ['12', 12, 0],
  ['12 am', 0, 0],
  ['12 at night', 0, 0],
  ['3 in the morning', 3, 0],
  ['8 tonight', 20, 0],
  ['9:30pm', 21, 30],
  ["7 o'clock", 7, 0],
])('reads the time "%s"', (text, hour, minute) => {
  expect(parseTime(text)).toMatchObject({ hour, minute })
})

// A delay must lie between 10 seconds and 7 days, which rules out the last two.
it.each([
  ['half an hour', 30],
  ['5 minutes', 5],
  ['a quarter hour', 15],
  ['2 seconds', null],
  ['3 weeks', null],
])('reads the delay "%s"', (phrase, minutes) => {
  expect(parseOnceDelayMs(phrase)).toBe(minutes && minutes * 60_000)
})

// At 9:00, "at 8" has passed and rolls over to the 11th, but "today at 8" names its day and gives
// null.
it.each([
  ['at 3pm', at(10, 15)],
  ['at 8', at(11, 8)],
  ['today at 8', null],
  ['tomorrow at 9', at(11, 9)],
  ['friday at 5', at(13, 17)],
  ['tomorrow', null],
])('finds the moment of "%s"', (phrase, moment) => {
  expect(parseOnceClockAt(splitWhen(phrase)!, NOW)).toBe(moment)
})

// With both day fields restricted, cron accepts either: "0 9 12 * 1" takes Thursday the 12th
// before Monday the 16th. An interval of 0 is raised to 5 minutes.
it.each<[JobSchedule, number | null]>([
  [{ kind: 'once', at: new Date(at(10, 9)).toISOString() }, null],
  [{ kind: 'once', at: 'soon' }, null],
  [{ kind: 'daily', hour: 9, minute: 0 }, at(11, 9)],
  [{ kind: 'daily', hour: 9, minute: 0, days: [2] }, at(17, 9)],
  [{ kind: 'interval', everyMinutes: 90 }, at(10, 10, 30)],
  [{ kind: 'interval', everyMinutes: 0 }, at(10, 9, 5)],
  [{ kind: 'cron', expr: '*/15 9-17 * * 1-5' }, at(10, 9, 15)],
  [{ kind: 'cron', expr: '0 9 12 * 1' }, at(12, 9)],
  [{ kind: 'cron', expr: '30 8 * * 7' }, at(15, 8, 30)],
  [{ kind: 'cron', expr: '0 0 30 2 *' }, null],
  [{ kind: 'cron', expr: 'daily' }, null],
])('runs %j next strictly after now', (schedule, next) => {
  expect(nextRunAfter(schedule, NOW)).toBe(next)
})

it('keeps an interval to the grid of its anchor', () => {
  const schedule: JobSchedule = { kind: 'interval', everyMinutes: 60 }
  // From 7:20 on the 9th, 25 whole hours have passed by 9:00 on the 10th, so the 26th ends at
  // 9:20.
  expect(nextRunAfter(schedule, NOW, at(9, 7, 20))).toBe(at(10, 9, 20))
  // An anchor still ahead is itself the first run.
  expect(nextRunAfter(schedule, NOW, at(12, 7))).toBe(at(12, 7))
})

// "5/15" runs on to 59, and the repeated 3 is kept once.
it.each([
  ['5/15', [5, 20, 35, 50]],
  ['1-5,3,10-20/5', [1, 2, 3, 4, 5, 10, 15, 20]],
  ['60', null],
  ['5-1', null],
  ['*/0', null],
  ['mon', null],
])('reads the cron field "%s"', (text, values) => {
  expect(cronField(text, 0, 59)).toEqual(values)
})

it('refuses a cron expression without five fields', () => {
  expect([parseCron('0 9 * *'), parseCron('0 9 * * 1 2026')]).toEqual([null, null])
})
