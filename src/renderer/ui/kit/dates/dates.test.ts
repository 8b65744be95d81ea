/*
 * Checks the date helpers as plain functions, with no rendering: ISO text to fields and back,
 * locale layouts and patterns, written dates to ISO, and matchers. Many expected texts depend on
 * the runtime's `Intl` data, so other locale data can change a result. The locale helpers remember
 * their answers by key, and these carry over from one test to the next.
 */
import { describe, expect, it, vi } from 'vitest'
import { matchesDate } from './date-matchers.ts'
import { datePattern } from './date-pattern.ts'
import { compareTo, type DateFormat, fieldsOf, partsOf, toValue } from './fields.ts'
import { dayPeriodsOf, hourCycleOf, layoutOf } from './locale.ts'
import { parseDate } from './parse-date.ts'

const format = (given: Partial<DateFormat>): DateFormat => ({
  kind: 'date',
  granularity: 'day',
  hourCycle: 24,
  locale: 'en-US',
  ...given,
})

// Midnight and noon are the edge cases of a 12-hour cycle: 00:05 becomes hour 12 with `dayPeriod`
// 0 and returns as 12 % 12 + 0 = 0, while noon returns as 0 + 12. Year 0099 must not turn into
// 1999.
it.each([
  ['2026-02-28', {}],
  ['0099-12-31', {}],
  ['2026-02-28T00:05', { granularity: 'minute', hourCycle: 12 }],
  ['2026-02-28T12:00', { granularity: 'minute', hourCycle: 12 }],
  ['2026-02-28T13:00:09', { granularity: 'second', hourCycle: 12 }],
  ['23:59', { kind: 'time' }],
] as const)('turns %s into fields and back', (value, given) => {
  expect(toValue(fieldsOf(value, format(given)), format(given))).toBe(value)
})

it('refuses days and times that do not exist', () => {
  const values = ['2026-02-30', '1900-02-29', '24:00', '10:60', '', 'T', '2026-1-1']
  expect(values.map(partsOf)).toEqual(values.map(() => undefined))
  expect(partsOf('2000-02-29')).toEqual({ date: '2000-02-29' })
})

// When either side has no time, both are compared by date alone.
it('counts a bound without a time as its whole day', () => {
  expect(compareTo('2026-03-05T23:59', '2026-03-05')).toBe(0)
  expect(compareTo('2026-03-05T23:59', '2026-03-05T12:00')).toBe(1)
  expect(compareTo('2026-03-04T23:59', '2026-03-05')).toBe(-1)
})

describe('a locale', () => {
  const shown = (given: Partial<DateFormat>) =>
    layoutOf(format(given))
      .map(({ type, text }) => text || type)
      .join('')

  // "en_US" is not a valid tag, so it must give the same layout as no locale at all.
  it.each([
    ['en-US', 'month/day/year'],
    ['de', 'day.month.year'],
    ['ja', 'year/month/day'],
    ['fa', 'year/month/day'],
    ['en_US', shown({ locale: undefined })],
  ])('%s writes its fields as %s', (locale, layout) => {
    expect(shown({ locale })).toBe(layout)
  })

  it.each([
    ['en-US', 'MM/DD/YYYY', '12/31/2026'],
    ['de', 'TT.MM.JJJJ', '31.12.2026'],
    ['sv', 'ÅÅÅÅ-MM-DD', '2026-12-31'],
    ['ko', 'YYYY. MM. DD.', '2026. 12. 31.'],
  ])('%s explains its dates by %s and %s', (locale, placeholder, example) => {
    // The example holds the current year and is remembered for each locale, so the clock must be
    // set before the first call for that locale.
    vi.useFakeTimers({ now: new Date(2026, 5, 1) })
    expect(datePattern(locale)).toMatchObject({ placeholder, example })
    vi.useRealTimers()
  })

  it('decides where the half of the day stands, and whether there is one', () => {
    expect(shown({ locale: 'en-US', kind: 'time', hourCycle: 12 })).toBe('hour:minute dayPeriod')
    expect(shown({ locale: 'ko', kind: 'time', hourCycle: 12 })).toBe('dayPeriod hour:minute')
    expect([hourCycleOf('en-US'), hourCycleOf('de')]).toEqual([12, 24])
    expect(dayPeriodsOf('en-US')).toEqual(['AM', 'PM'])
  })
})

// The Thai year is Buddhist: 2569 - 543 = 2026. "5th" fails because "th" is no known word, and
// "ma" is too short to stand for a month. Vietnamese month names contain digits, so "tháng 12"
// must not be read as "tháng 1".
it.each([
  ['en-US', '12/5/2026', '2026-12-05'],
  ['en-GB', '12/5/2026', '2026-05-12'],
  ['en-US', '12052026', '2026-12-05'],
  ['en-US', '2026-12-05', '2026-12-05'],
  ['en-US', 'Sat, December 5th 2026', undefined],
  ['en-US', 'Saturday, Dec. 5, 2026', '2026-12-05'],
  ['en-US', '5 Dec 2026', '2026-12-05'],
  ['en-US', '5 ma 2026', undefined],
  ['en-US', 'call me on 5 May', undefined],
  ['en-US', '1.2.3.4', undefined],
  ['en-US', '02/30/2026', undefined],
  ['es', '5 de diciembre de 2026', '2026-12-05'],
  ['ru', '5 декабря 2026 г.', '2026-12-05'],
  ['de', '5. Dezember 2026', '2026-12-05'],
  ['de', '5.12.2026', '2026-12-05'],
  ['ar-EG', '٥/١٢/٢٠٢٦', '2026-12-05'],
  ['th', '5/12/2569', '2026-12-05'],
  ['ja', '2026年12月5日', '2026-12-05'],
  ['vi', '5 tháng 12, 2026', '2026-12-05'],
  ['vi', '5 tháng 1, 2026', '2026-01-05'],
  ['he', '5 בדצמבר 2026', '2026-12-05'],
  ['sv', '2026-12-5', '2026-12-05'],
  ['en_US', '2026-12-05', '2026-12-05'],
])('in %s reads "%s" as %s', (locale, text, date) => {
  expect(parseDate(text, locale)).toBe(date)
})

it('takes the year of the reference date for a date without one', () => {
  expect(parseDate('5 May', 'en-US', { referenceDate: '2031-01-01' })).toBe('2031-05-05')
})

// The day is a Saturday, weekday 6. A range includes its ends, but `before` excludes its own day.
it.each([
  ['2026-12-05', true],
  [{ from: '2026-12-01', to: '2026-12-05' }, true],
  [{ weekday: [0, 6] }, true],
  [{ weekday: [5] }, false],
  [{ before: '2026-12-05' }, false],
  [{ after: '2026-12-04' }, true],
  [(date: string) => date.endsWith('-05'), true],
] as const)('finds Saturday, 5 December 2026 in %j: %s', (matcher, isFound) => {
  expect(matchesDate('2026-12-05', [matcher])).toBe(isFound)
})
