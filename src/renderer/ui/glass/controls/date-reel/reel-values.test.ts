/*
 * Checks the values behind the date drums without drawing any: changed fields are composed into
 * date strings under a faked clock, and month columns are asked for labels and nearest rows.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { EMPTY_FIELDS, fieldsOf } from '../../../kit/dates/fields.ts'
import { compose, nowValue } from './compose.ts'
import { nearestRow, specOf } from './reel-spec.ts'

afterEach(() => void vi.useRealTimers())

const format = { kind: 'date', granularity: 'minute', hourCycle: 12, locale: 'en-US' } as const

it.each([
  {
    name: 'keeps the day within a shorter month',
    from: '2026-01-31T09:30',
    change: { month: 2 },
    to: '2026-02-28T09:30',
  },
  {
    name: 'reads 12 in the morning as midnight',
    from: '2026-01-31T09:30',
    change: { hour: 12 },
    to: '2026-01-31T00:30',
  },
  {
    name: 'moves the hour with the half of the day',
    from: '2026-01-31T09:30',
    change: { dayPeriod: 1 },
    to: '2026-01-31T21:30',
  },
  {
    name: 'takes missing fields from the current moment',
    from: null,
    change: { day: 3 },
    to: '2026-05-03T16:00',
  },
])('$name', ({ from, change, to }) => {
  // Months count from 0, so 4 is May, which the case without a value expects.
  vi.useFakeTimers({ now: new Date(2026, 4, 20, 16, 44) })
  expect(compose(from ? fieldsOf(from, format) : EMPTY_FIELDS, format, change)).toBe(to)
})

// Rounding 23:58 to 5 minutes carries into the next year, while a plain date keeps its day.
it('rounds the current moment to the step of the minutes', () => {
  vi.useFakeTimers({ now: new Date(2026, 11, 31, 23, 58) })
  expect(nowValue('datetime', 5)).toBe('2027-01-01T00:00')
  expect(nowValue('date', 5)).toBe('2026-12-31')
  expect(nowValue('time')).toBe('23:58')
})

const months = (locale: string) => specOf({ type: 'month', least: 1, greatest: 12, step: 1, locale })

it('names the Gregorian months in a language with a calendar of its own', () => {
  expect(months('fa').label(1)).toBe('ژانویه')
  expect(months('en').label(12)).toBe('Dec')
})

// Rows may leave 0 to 11. January, row 0, is 1 ahead of 11: 12. December, row 11, is 11 ahead of
// 24, more than half of 12, so it lies 1 back: 23.
it('finds the short way around a column', () => {
  expect(nearestRow(months('en'), 1, 11)).toBe(12)
  expect(nearestRow(months('en'), 12, 24)).toBe(23)
})
