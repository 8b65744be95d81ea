/*
 * Tests how displays get their identity, their key and their match with a saved arrangement. The
 * first test joins helper rows to displays, the second derives keys from saved data, and the third
 * runs whole matches from a table. In that table, each expected value names the current display's
 * id and the kind of evidence that claimed it, or null for no match.
 */
import { expect, test } from 'vitest'
import type { DisplayIdentity } from '../../../shared/ipc/windows.ts'
import { joinDisplays, osDisplayIdentity } from './display-identity.ts'
import { matchDisplays, type SavedDisplay, savedDisplayKey } from './display-match.ts'
import { display } from './windows.testing.ts'

/**
 * Two displays side by side: the second begins at x 1512, where the first one ends.
 */
const left = display(1, 0, 1512, 982)
const right = display(2, 1512, 2560, 1440)

/** What a Mac's helper tells of the displays. */
const rows = [
  { id: 1, uuid: ' A1 ', vendor: 1552, model: 4, serial: 5, builtin: true, x: 0, y: 0, w: 1512, h: 982 },
  { id: 7, vendor: 16, model: -3, name: 'Studio', mirrorOf: 1, x: 1512, y: 0, w: 2560, h: 1440 },
]

// The null row and the row of width 0 are dropped. Row 1 fits by id and frame, while row 7 fits
// the second display by frame alone, so one join is counted as by bounds. The blanks around the
// uuid go, and model -3 becomes 0. The third argument makes display 2 primary although display 1
// is at the origin.
test('adds the helper’s identifying facts to the displays at the same position', () => {
  const { displays, joinedByBounds } = joinDisplays([null, { id: 1, w: 0 }, ...rows], [left, right], 2)
  expect(joinedByBounds).toBe(1)
  expect(displays).toMatchObject([
    { id: 1, key: 'uuid:A1', internal: true, primary: false, mirrorOf: 0, workArea: { y: 25, h: 957 } },
    { id: 2, key: 'Studio|2560x1440', label: 'Studio', vendor: 16, model: 0, primary: true, mirrorOf: 1 },
  ])
  // A display that has moved since does not match that row.
  const moved = { ...left, bounds: { ...left.bounds, x: -10 } }
  // With no display at the origin, the first in the list counts as primary, hence `true`.
  expect(joinDisplays(rows, [moved]).displays).toEqual([osDisplayIdentity(moved, true)])
})

const marks = { x: 0, y: 0, w: 2560, h: 1440 }
// Each case lacks the evidence that decided the one before it, so the rows walk down the order of
// precedence: uuid, hardware numbers, built-in, label with size, size alone, and nothing usable.
test.each<[SavedDisplay, string]>([
  [{ ...marks, uuid: ' U ', vendor: 1, model: 2, serial: 3 }, 'uuid:U'],
  [{ ...marks, vendor: 1, model: 2, serial: 3, internal: true }, 'hw:1:2:3'],
  [{ ...marks, vendor: 1, model: 2, internal: true, label: 'Left' }, 'builtin'],
  [{ ...marks, label: ' Left ' }, 'Left|2560x1440'],
  [marks, '|2560x1440'],
  [{ ...marks, h: 0 }, ''],
])('%j has the key “%s”', (saved, key) => {
  expect(savedDisplayKey(saved)).toBe(key)
})

/**
 * A current display, external unless a case says otherwise.
 */
const today = (id: number, x: number, more: Partial<DisplayIdentity> = {}): DisplayIdentity => ({
  ...osDisplayIdentity(display(id, x, 1920, 1080), false),
  internal: false,
  ...more,
})
/**
 * The key is made from x, so two saved displays with the same x share a key, which one case uses
 * to test duplicates. The fixed key also bypasses key derivation.
 */
const saved = (x: number, more: Partial<SavedDisplay> = {}): SavedDisplay => ({
  x,
  y: 0,
  w: 1920,
  h: 1080,
  key: `at ${x}`,
  ...more,
})

// Unless overridden, all displays measure 1920 by 1080, so a width of 800 rules out a match by
// label and leaves only the slot. In the mirror case, two current displays count as one, which
// equals the one saved display and allows the slot; in the next case, two real displays against
// one saved do not.
test.each<[string, SavedDisplay[], DisplayIdentity[], Record<string, string | null>]>([
  [
    'the surest sign claims a display, whatever stands nearer',
    [saved(0), saved(1920, { uuid: 'U' })],
    [today(1, 0, { uuid: 'U' }), today(2, 1920)],
    { 'at 0': '2 label', 'at 1920': '1 uuid' },
  ],
  [
    'of two that look the same, each goes to the nearest',
    [saved(1920), saved(0), saved(0, { label: 'again' })],
    [today(1, 10), today(2, 1930)],
    { 'at 1920': '2 label', 'at 0': '1 label' },
  ],
  [
    'blanks around its label don’t make it another display',
    [saved(1920, { label: 'Left ' })],
    [today(1, 0, { label: 'Left ' }), today(2, 1920, { label: 'Right' })],
    { 'at 1920': '1 label' },
  ],
  [
    'another size stands in only where there are as many displays as before',
    [saved(0, { w: 800 })],
    [today(1, 0), today(2, 0, { mirrorOf: 1 })],
    { 'at 0': '1 slot' },
  ],
  ['and not otherwise', [saved(0, { w: 800 })], [today(1, 0), today(2, 1920)], { 'at 0': null }],
  [
    'two that are known to differ are never taken for each other',
    [saved(0, { w: 800, uuid: 'U' })],
    [today(1, 0, { uuid: 'V' })],
    { 'at 0': null },
  ],
  [
    'the built-in display isn’t an external one of its size',
    [saved(0, { internal: true }), saved(1920, { w: 800 })],
    [today(1, 0), today(2, 1920, { internal: true })],
    { 'at 0': '2 label', 'at 1920': '1 slot' },
  ],
])('%s', (_, before, now, expected) => {
  const matches = [...matchDisplays(before, now)]
  // A null match stays null; others become text such as `2 label`.
  const told = matches.map(([key, match]) => [key, match && `${match.display.id} ${match.how}`])
  expect(Object.fromEntries(told)).toEqual(expected)
})
