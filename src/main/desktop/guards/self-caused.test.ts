/*
 * Checks when an alert counts as the result of a run's own input, which verdict follows from that,
 * and how the last input is undone once. Each test gets a fresh tracker, and times are passed as
 * plain numbers, so no result depends on the clock.
 */
import { beforeEach, expect, test } from 'vitest'
import { InputUndoLedger, SelfSurfaceTracker, systemDialogVerdict } from './self-caused.ts'

const alert = { kind: 'alert', owner: 'Notes', bundle: 'com.apple.Notes' } as const
const other = { kind: 'alert', owner: 'Chat', bundle: 'practice.chat' } as const
let tracker: SelfSurfaceTracker
beforeEach(() => {
  tracker = new SelfSurfaceTracker()
})

/** Simulates an observation without a dialog, an allowed input, and its dispatch. */
function act(opener: boolean, at = 1000) {
  // The order matters: the input must not be older than the pass, nor the pass older than the
  // clear screen. Equal times are accepted.
  tracker.noteClear(at)
  tracker.notePass(at)
  // The empty name is dropped by the tracker; if kept, it would match a dialog whose bundle or
  // owner is empty.
  tracker.noteInput(opener, ['com.apple.notes', 'Notes', ''], at + 10)
}

test('recognises an alert that its own input caused', () => {
  act(false)
  expect(tracker.selfCaused(alert, 1500)).toBe(true)
  expect(tracker.selfCaused(other, 1500)).toBe(false)
  expect(tracker.selfCaused({ ...alert, kind: 'permission' }, 1500)).toBe(false)
  // The pass was at 1000, so 59,000 ms have gone by, far beyond the window of 3000 ms; at 1500 it
  // was 500 ms.
  expect(tracker.selfCaused(alert, 60_000)).toBe(false)
  act(true)
  // An opener may cause an alert of an application that it wasn't sent to.
  expect(tracker.selfCaused(other, 1500)).toBe(true)
})

test.each<[string, () => void]>([
  ['nobody looked before', () => tracker.noteInput(true, ['notes'], 1000)],
  [
    'the screen was clear after the input was let through',
    () => {
      act(true)
      tracker.noteClear(1200)
    },
  ],
  [
    'no input followed',
    () => {
      act(true)
      tracker.notePass(1200)
    },
  ],
  [
    'a new run began',
    () => {
      act(true)
      tracker.reset()
    },
  ],
])('leaves an alert to the user when %s', (_, happened) => {
  happened()
  expect(tracker.selfCaused(alert, 1500)).toBe(false)
})

test('stops dismissing an alert that keeps returning', () => {
  act(false)
  tracker.noteDismiss(alert)
  expect(tracker.selfCaused(alert, 1500)).toBe(true)
  tracker.noteDismiss(alert)
  expect(tracker.selfCaused(alert, 1500)).toBe(false)
})

test('says who has to close a dialog', () => {
  expect(systemDialogVerdict(alert, true)).toMatchObject({ cause: 'self', undo: 'escape', handBack: false })
  const handedBack = {
    cause: 'system',
    undo: null,
    handBack: true,
    waitFor: { kind: 'dialog-gone', owner: 'Notes' },
  }
  expect(systemDialogVerdict(alert, false)).toMatchObject(handedBack)
  expect(systemDialogVerdict({ ...alert, kind: 'permission' }, true)).toMatchObject(handedBack)
})

test('undoes once what the last input opened', () => {
  const ledger = new InputUndoLedger()
  ledger.note('key', 'Command + Shift + S', 'Com.Apple.Notes', 1000)
  // A refused undo keeps the entry, so the matching call two lines below still finds it.
  expect(ledger.takeUndo('', 1100)).toBeNull()
  expect(ledger.takeUndo('com.apple.notes', 60_000)).toBeNull()
  expect(ledger.takeUndo('com.apple.notes', 1100)).toMatchObject({ action: 'key', undo: 'escape' })
  expect(ledger.takeUndo('com.apple.notes', 1100)).toBeNull()
  ledger.note('right_click', '', 'notes', 1000)
  // This note replaces the right click. Typed text opens nothing, even when it spells a chord.
  ledger.note('type', 'cmd+o', 'notes', 1000)
  expect(ledger.takeUndo('notes', 1100)).toBeNull()
})
