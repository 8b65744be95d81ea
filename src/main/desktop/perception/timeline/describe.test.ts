/*
 * Pins the exact wording of a timeline line and of the note about a private window, with a fixed
 * present so that ages and clock times are predictable.
 */
import { expect, test } from 'vitest'
import type { ScreenTimelineEntry } from '../../../../shared/desktop/screen-timeline.ts'
import { formatEntry, privateSkipNote } from './describe.ts'

const MINUTE = 60_000
/**
 * Built from local time, so the expected clock times hold in every time zone.
 */
const now = new Date(2026, 2, 9, 14, 30).getTime()
const entry = (
  id: string,
  minutesAgo: number,
  more: Partial<ScreenTimelineEntry> = {},
): ScreenTimelineEntry => {
  const at = now - minutesAgo * MINUTE
  return { id, at, lastSeen: at, seen: 1, app: 'Notes', digest: [], count: 0, key: '', sketch: [], ...more }
}

// In the second case 90 minutes round up to 2 h, the title is cut to 70 characters (7 + 63 dots),
// and the limit of two digest items drops the third.
test.each<[ScreenTimelineEntry, string]>([
  [{ ...entry('a', 0.5), app: '' }, '[14:29, 30 s ago] id=a ?'],
  [
    entry('b', 90, {
      seen: 3,
      lastSeen: now - MINUTE,
      window: `My \n list${'.'.repeat(80)}`,
      url: 'docs.example/a',
      change: 'new: Save',
      digest: ['Buy  milk', 'x'.repeat(70), 'left out'],
    }),
    `[13:00, 2 h ago, seen 3x until 14:29] id=b Notes "My list${'.'.repeat(63)}" (docs.example/a) | change: new: Save | shows: Buy milk; ${'x'.repeat(60)}`,
  ],
])('describes a state of the screen', (state, expected) => {
  expect(formatEntry(state, now, 2)).toBe(expected)
})

test.each([
  [{ at: now - 30_000, app: 'Chr<o>me 2' }, 'in Chrome 2 was in front about 1 minute ago.'],
  [{ at: now - 3 * MINUTE, app: '<>' }, 'in the browser was in front about 3 minutes ago.'],
  [{ at: now + 1, app: 'Chrome' }, ''],
  [{ at: now - 60 * MINUTE, app: 'Chrome' }, ''],
  [undefined, ''],
])('explains why a private window has no history: %o', (skip, expected) => {
  const note = privateSkipNote(skip, now)
  // Every string contains the empty one, so an expected absence needs an exact comparison.
  if (expected) expect(note).toContain(expected)
  else expect(note).toBe('')
})
