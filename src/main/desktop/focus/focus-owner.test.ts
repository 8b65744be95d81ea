/*
 * Checks which window is taken as the focused one, how long a switch of desktops is waited for,
 * and what a refusal logs. The cases share one application and a small untitled row, laid over an
 * 800 by 600 window and listed from front to back. Times are passed in as numbers, so nothing
 * really waits.
 */
import { expect, test } from 'vitest'
import { createFocusOwner, refusalWindowFacts, type WindowRow } from './focus-owner.ts'

const NOTES = { name: 'Notes', bundle: 'com.apple.Notes' }
const SELF = 99

const row = (id: number, more: Partial<WindowRow> = {}): WindowRow => ({
  app: 'Notes',
  bundle: 'com.apple.Notes',
  pid: 7,
  id,
  title: 'Shopping',
  x: 100,
  y: 100,
  w: 800,
  h: 600,
  ...more,
})
/**
 * It ends at 800, below the window's bottom at 700, and still counts as a popover because only its
 * top must lie above that edge. They share 200 by 50 points, about 2% of the window and far under
 * the limit of 40%.
 */
const popover = row(1, { title: ' ', x: 700, y: 650, w: 200, h: 150 })
const ownerOf = (windows: WindowRow[], titles = true) =>
  createFocusOwner().focusOwnerWindow(windows, NOTES, SELF, titles)?.windowId

// Beside the window, the row would end at 1050, past the right edge at 900 and its tolerance of 4.
// The untitled row of full size covers 100%.
test.each<[string, WindowRow[], number | undefined, boolean?]>([
  ['a popover leaves the focus to its window', [popover, row(2)], 2],
  ['without titles nobody can tell a popover', [popover, row(2)], 1, false],
  ['a window with a title is no popover', [{ ...popover, title: 'New note' }, row(2)], 1],
  ['nor is one that covers much of the other', [row(1, { title: '' }), row(2)], 1],
  ['nor one that lies beside it', [{ ...popover, x: 850 }, row(2)], 1],
  ['another app’s window doesn’t count', [row(1, { bundle: 'com.example.notes' }), row(2)], 2],
  ['Jarn’s own process doesn’t either', [row(1, { pid: SELF }), row(2)], 2],
  ['nor does a window out of sight', [row(1, { onScreen: false }), row(2)], 2],
  ['an app without a bundle goes by its name', [row(1, { bundle: '', app: 'Notes' })], 1],
  ['no window, no owner', [], undefined],
])('%s', (_, windows, owner, titles) => {
  expect(ownerOf(windows, titles)).toBe(owner)
})

test('waits a limited time for an app whose windows are all on another desktop', () => {
  const { focusOwnerWindow, isSpaceSwitchPending } = createFocusOwner()
  const look = (windows: WindowRow[], now: number) => focusOwnerWindow(windows, NOTES, SELF, true, now)
  const elsewhere = [row(1, { onScreen: false })]
  // A minimized window won't appear after a switch of desktops, so it starts no wait.
  look([row(1, { onScreen: false, minimized: true })], 1000)
  expect(isSpaceSwitchPending(NOTES, 1000)).toBe(false)

  look(elsewhere, 1000)
  expect(isSpaceSwitchPending(NOTES, 1500)).toBe(true)
  expect(isSpaceSwitchPending({ name: 'Chat', bundle: '' }, 1500)).toBe(false)
  // Later reads find the same, and the wait is counted from the first.
  look(elsewhere, 1700)
  expect(isSpaceSwitchPending(NOTES, 2500)).toBe(false)
  // 59 seconds after the first read exceed the 10 that it is remembered, so a new wait of 800 ms
  // begins here.
  look(elsewhere, 60_000)
  expect(isSpaceSwitchPending(NOTES, 60_000)).toBe(true)
  // Finding a window on screen ends the wait at once, though only 100 ms have passed.
  look([row(1)], 60_100)
  expect(isSpaceSwitchPending(NOTES, 60_100)).toBe(false)
})

test('logs the two windows’ geometry for a refusal, but not their titles', () => {
  const expected = { pid: 7, windowId: 2 }
  // The popover is anchored but not inside, since its bottom at 800 is beyond 704.
  expect(refusalWindowFacts([popover, row(2)], expected, { pid: 7, windowId: 1 }, true)).toEqual({
    titlesReadable: true,
    expected: { frame: [100, 100, 800, 600], titled: true, onScreen: true },
    actual: { frame: [700, 650, 200, 150], titled: false, onScreen: true, sameProcess: true },
    anchored: true,
    inside: false,
    areaFraction: 0.02,
    overlay: true,
  })
  expect(refusalWindowFacts([row(2)], expected, null, false)).toMatchObject({ actual: null })
})
