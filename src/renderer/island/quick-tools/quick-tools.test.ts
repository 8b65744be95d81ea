/*
 * Checks the pure helpers behind the quick tools: clock and age texts, the choice of countdown,
 * the clipboard filter and the wording of meeting times. All times are small made-up numbers
 * passed in as now, so no test depends on the real clock.
 */
import { expect, it } from 'vitest'
import type { ClipboardItem } from '../../../shared/daily/clipboard.ts'
import type { TimerEntry } from '../../../shared/daily/timers/entry.ts'
import type { PomodoroView } from '../../../shared/daily/timers/quick.ts'
import { filterClipboardItems, formatClipboardAge } from './clipboard-items.ts'
import { formatRemainingClock, pickActiveCountdown, pomodoroPhaseLabel } from './countdown.ts'
import { startWords } from './meeting-words.ts'

/**
 * The base for the focus session below, which overrides only what differs.
 */
const IDLE: PomodoroView = { active: false, phase: 'idle', workMin: 25, breakMin: 5, timer: null }
/**
 * The id comes from dueAt, so two timers in one test need different due times. A label of ' ' is
 * truthy and is kept, which the blank label case relies on.
 */
const timer = (dueAt: number, label?: string): TimerEntry => ({
  id: String(dueAt),
  durationMs: 1,
  createdAt: 0,
  dueAt,
  ...(label && { label }),
})

// 59.2 seconds round up to a full minute. Time below zero shows as zero, without a minus sign.
it.each([
  [59_200, '01:00'],
  [3_600_000, '1:00:00'],
  [0, '00:00'],
  [-5, '00:00'],
])('shows %d ms as %s', (ms, clock) => expect(formatRemainingClock(ms)).toBe(clock))

it('counts down the running focus session before any timer, and no timer that is due', () => {
  // One timer is already due at 1000, one has a blank label, and the one due first stands last, so
  // the order of the list cannot give the right answer by chance.
  const timers = [timer(900, 'late'), timer(9000, ' '), timer(5000, 'Tea')]
  const focus: PomodoroView = { ...IDLE, active: true, phase: 'work', timer: timer(60_000) }
  expect(pomodoroPhaseLabel(IDLE)).toBe('25/5 Focus')
  // The focus session wins although Tea is due much sooner: 60000 - 1000 leaves 59000.
  expect(pickActiveCountdown({ timers, pomodoro: focus }, 1000)).toMatchObject({
    label: 'Focus',
    remainingMs: 59_000,
  })
  expect(pickActiveCountdown({ timers, pomodoro: IDLE }, 1000)).toMatchObject({
    label: 'Tea',
    remainingMs: 4000,
  })
  // At 6000 Tea is over too, and the blank label falls back to "Timer".
  expect(pickActiveCountdown({ timers, pomodoro: IDLE }, 6000)?.label).toBe('Timer')
  // A timer due exactly now is no longer counted down.
  expect(pickActiveCountdown({ timers, pomodoro: IDLE }, 9000)).toBeNull()
})

it('filters the clipboard by tab and words, pinned entries first', () => {
  const item = (text: string, category: ClipboardItem['category'], copiedAt: number, pinned = false) => ({
    id: text,
    text,
    preview: text,
    category,
    copiedAt,
    pinned,
  })
  const items = [
    item('Old note', 'text', 1, true),
    item('https://a.example', 'url', 2),
    item('New note', 'text', 3),
    item('https://b.example/note', 'url', 4, true),
  ]
  const ids = (...args: [Parameters<typeof filterClipboardItems>[1]?, string?]) =>
    filterClipboardItems(items, ...args).map(({ id }) => id)
  expect(ids()).toEqual(['https://b.example/note', 'Old note', 'New note', 'https://a.example'])
  expect(ids('all', ' NOTE ')).toEqual(['https://b.example/note', 'Old note', 'New note'])
  // The text of a.example does not contain "url", so it is found by its category.
  expect(ids('all', 'url')).toEqual(['https://b.example/note', 'https://a.example'])
  expect(ids('url')).toEqual(['https://b.example/note', 'https://a.example'])
  // Tab and query must both match: the other pinned entry lacks "old".
  expect(ids('pinned', 'old')).toEqual(['Old note'])
})

// The 61 minutes show that the rest of a unit is dropped.
it.each([
  [50, 'Just now'],
  [60 * 61, '1h ago'],
  [60 * 5, '5m ago'],
  [3600 * 25, '1d ago'],
])('says that %d seconds is %s', (seconds, words) =>
  expect(formatClipboardAge(1000, 1000 + seconds * 1000)).toBe(words),
)

// With now at 0, the minutes are also the distance to the start; 0.2 minutes round to 0.
it.each([
  [5, 'In 5 minutes'],
  [0.2, 'Now'],
  [-2, 'Started 2 minutes ago'],
])('says of a meeting in %d minutes "%s"', (minutes, words) =>
  expect(startWords(new Date(minutes * 60_000).toISOString(), 0)).toBe(words),
)
