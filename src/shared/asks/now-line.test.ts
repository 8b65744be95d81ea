/*
 * Checks both formats on one fixed moment, which in Zurich already falls on the next day.
 */
import { expect, test, vi } from 'vitest'
import { isoWithOffset, nowLine } from './now-line.ts'

const MIDNIGHT = new Date('2026-03-08T23:05:09Z')

test('formats the date and time, also just after midnight', () => {
  expect(nowLine(MIDNIGHT, 'Europe/Zurich')).toBe('[now] Monday 2026-03-09 00:05, Europe/Zurich')
  expect(nowLine(MIDNIGHT, 'nowhere')).toBe(`[now] ${MIDNIGHT}`)
})

// The offsets follow getTimezoneOffset, which counts minutes behind UTC, so -345 must come out as
// +05:45.
test.each([
  [0, '2026-03-08T23:05:09+00:00'],
  [-345, '2026-03-09T04:50:09+05:45'],
  [210, '2026-03-08T19:35:09-03:30'],
])('formats the local time with an offset of %i minutes', (minutes, expected) => {
  vi.spyOn(MIDNIGHT, 'getTimezoneOffset').mockReturnValue(minutes)
  expect(isoWithOffset(MIDNIGHT)).toBe(expected)
})
