/*
 * Pins the exact wording of clock schedules and the choice of which asks are consequential. Folder
 * triggers and cron schedules are not covered here.
 */
import { expect, it } from 'vitest'
import { describeTrigger, isConsequentialJob, type JobSchedule } from './job-wording.ts'

/**
 * Months count from 0, so this is 2 March 2026, a Monday, at 8:00 local time. Passing it as `now`
 * keeps "today" and "tomorrow" fixed whenever the tests run.
 */
const mondayMorning = new Date(2026, 2, 2, 8).getTime()
const daily = (days?: number[]): JobSchedule => ({ kind: 'daily', hour: 0, minute: 5, days })

it.each<[JobSchedule, string]>([
  [{ kind: 'interval', everyMinutes: 60 }, 'every hour'],
  [{ kind: 'interval', everyMinutes: 120 }, 'every 2 hours'],
  [{ kind: 'interval', everyMinutes: 90 }, 'every 90 minutes'],
  [daily(), 'every day at 12:05 AM'],
  [daily([5, 1, 3, 2, 4, 1]), 'every weekday at 12:05 AM'],
  [daily([6, 0]), 'every weekend day at 12:05 AM'],
  [daily([1, 3, 5]), 'every Monday, Wednesday and Friday at 12:05 AM'],
  [{ kind: 'once', at: '2026-03-02T23:30' }, 'once today at 11:30 PM'],
  [{ kind: 'once', at: '2026-03-03T00:10' }, 'once tomorrow at 12:10 AM'],
  [{ kind: 'once', at: '2026-03-01T12:00' }, 'once Sunday at 12:00 PM'],
  [{ kind: 'once', at: '2026-03-09T12:00' }, 'once Monday, March 9 at 12:00 PM'],
  [{ kind: 'once', at: 'soon' }, 'once'],
])('words the schedule %j', (schedule, line) => {
  expect(describeTrigger({ kind: 'clock', schedule }, mondayMorning)).toBe(line)
})

// "Paystubs" contains "pay" but is no match, since the pattern wants whole words.
it.each([
  ['Pay the phone bill', true],
  ['Check whether I have to pay', false],
  ['Summarise the invoices and pay them', true],
  ['Tidy the paystubs folder', false],
])('decides whether "%s" is consequential', (ask, consequential) => {
  expect(isConsequentialJob({ ask })).toBe(consequential)
})
