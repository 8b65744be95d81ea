/*
 * Checks the steps from a raw row to a drawn column: reading a day, filling buckets, laying out
 * weeks and outlining a shape.
 */
import { expect, it, vi } from 'vitest'
import { activityWeeks } from './activity-weeks.ts'
import { columnPath } from './day-columns.tsx'
import { bucketDaily, normalizeDay } from './usage-series.ts'

const NO_USE = { explain: 0, enhance: 0, action: 0, plan: 0, prompt: 0 }

it('reads a day from a full time, and counts only whole numbers of 0 or more', () => {
  // 3.7 is cut to 3, while -2.5 and the text '4' count as 0, as does the absent failed.
  const row = { date: '2026-12-28T16:20:00Z', explain: 3.7, action: -2.5, plan: '4', completed: 1 }
  expect(normalizeDay(row)).toEqual({ ...NO_USE, date: '2026-12-28', explain: 3, completed: 1, failed: 0 })
  expect([null, {}, { date: 'Dec 28' }].map(normalizeDay)).toEqual([null, null, null])
})

it('fills the days without use, and leaves out those to come', () => {
  // bucketDaily reads the clock itself, so the clock is set here and put back at the end.
  vi.setSystemTime('2026-01-02T23:00:00Z')
  const day = { ...NO_USE, completed: 0, failed: 0 }
  const buckets = bucketDaily(
    [
      { ...day, date: '2026-01-01', explain: 9 },
      { ...day, date: '2026-01-01', explain: 2 },
      { ...day, date: '2026-01-03', explain: 5 },
    ],
    3,
  )
  // Of two rows with the same date the later one wins, so Jan 1 has 2 and not 9 or 11. Jan 3 lies
  // after the set day and is dropped.
  expect(buckets).toEqual([
    { ...NO_USE, label: 'Dec 31' },
    { ...NO_USE, label: 'Jan 1', explain: 2 },
    { ...NO_USE, label: 'Jan 2' },
  ])
  vi.useRealTimers()
})

it('lays the days out by week, Monday first', () => {
  // A Wednesday to the Tuesday after next.
  const end = Date.parse('2026-12-15T08:00:00Z')
  const { weeks, highest } = activityWeeks(
    [
      { date: '2026-12-02', value: 8 },
      { date: '2026-12-03', value: 1 },
    ],
    14,
    end,
  )
  expect(highest).toBe(8)
  // Two blanks stand for Monday and Tuesday before the first Wednesday. 2 blanks and 14 days make
  // 16 slots, so three weeks. The value 8 is the highest and gets level 4; 1 of 8 is rounded up to
  // level 1.
  expect(weeks.map((week) => week.map((cell) => cell?.level ?? '-').join(''))).toEqual([
    '--41000',
    '0000000',
    '00-----',
  ])
})

it.each([
  ['a narrow column', [0, 10, 2, 10], 'M0,10L0,1a1,1 0 0 1 1,-1L1,0a1,1 0 0 1 1,1L2,10Z'],
  ['a low column', [0, 10, 20, 3], 'M0,10L0,10a3,3 0 0 1 3,-3L17,7a3,3 0 0 1 3,3L20,10Z'],
  ['no height', [0, 10, 20, 0], ''],
] as const)('draws %s', (_case, [x, base, width, height], path) => {
  expect(columnPath(x, base, width, height)).toBe(path)
})
