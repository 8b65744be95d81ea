/*
 * Drives one armed TaskFocusPin through observations, pins, actions and releases, and checks its
 * target, its snapshot and, through textInputAllowed, where text may go. The clock is a plain
 * variable, so that a test can let a run expire without waiting.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { TASK_FOCUS_IDLE_MS, TaskFocusPin } from './task-focus-pin.ts'
import { textInputAllowed } from './task-focus-verdict.ts'

const NOTES = { name: 'Notes', bundle: 'com.apple.Notes' }
const CHAT = { name: 'Chat', bundle: 'chat' }
const FILES = { name: 'Files', bundle: 'files' }

let now: number
let pin: TaskFocusPin
beforeEach(() => {
  now = 1000
  pin = new TaskFocusPin(() => now)
  pin.arm('tidy up')
})

const takesText = (app: typeof NOTES) => textInputAllowed(pin.snapshot(), app)

// Notes has not been in front when it is named, so the observed Chat stays the target. One
// observation of Notes marks it as arrived, and that holds after Chat returns.
test('targets the observed app, then the ask’s app once it appears, then the chosen one', () => {
  expect(pin.target()).toBeNull()
  pin.observe(CHAT)
  pin.nameAskApp({ name: 'Notes' })
  expect(pin.target()).toEqual(CHAT)
  pin.observe(NOTES)
  pin.observe(CHAT)
  expect(pin.target()).toMatchObject({ name: 'Notes' })
  expect(pin.pin({ name: 'Files' }, 'activate')).toBe(true)
  expect(pin.target()).toMatchObject({ name: 'Files', source: 'activate' })
})

test('a page can’t lead the run away from the app that the ask names', () => {
  pin.pin({ name: 'Chat' }, 'renderer')
  pin.nameAskApp({ name: 'Notes' })
  expect(pin.snapshot().pinned).toBeNull()
  expect(pin.pin({ name: 'Chat' }, 'renderer')).toBe(false)
  expect(pin.pin({ name: 'Chat' }, 'open')).toBe(true)
  expect(pin.pin({ name: ' ' }, 'open')).toBe(false)
})

// With nothing observed or named, any app takes text. Notes then becomes the seed, which stops
// counting once Files is chosen.
test('allows text in the run’s first app until it has chosen one', () => {
  expect(takesText(CHAT)).toBe(true)
  pin.observe(NOTES)
  expect([takesText(NOTES), takesText(CHAT)]).toEqual([true, false])
  pin.pin({ name: 'Files' }, 'open')
  expect([takesText(NOTES), takesText(FILES)]).toEqual([false, true])
})

// The click drops the pin, so the target falls back to the observed Chat, but the chosen list
// still holds only Notes. After a release, the next different app observed is added to that list.
test('counts an app as chosen after a switch, but not after a click', () => {
  pin.pin(NOTES, 'activate')
  pin.observe(NOTES)
  pin.noteAction()
  pin.observe(CHAT)
  expect(pin.target()).toEqual(CHAT)
  expect([takesText(CHAT), takesText(NOTES)]).toEqual([false, true])

  pin.noteAction()
  pin.release()
  pin.observe(FILES)
  expect(takesText(FILES)).toBe(true)
})

test('undoes a pin only while nothing has changed since', () => {
  pin.pin(NOTES, 'activate')
  pin.pin(CHAT, 'open')
  const token = pin.pinToken()
  // A refused undo leaves the record in place, so the same token still works on the next line.
  expect(pin.undoPin(token, FILES)).toBe(false)
  expect(pin.undoPin(token, { name: 'Chat' })).toBe(true)
  expect([pin.target(), takesText(CHAT)]).toEqual([{ ...NOTES, source: 'activate' }, false])
  expect(pin.undoPin(token, CHAT)).toBe(false)

  // Each of these changes raises the generation, so the token taken before it no longer matches.
  for (const change of [() => pin.release(), () => pin.disarm(), () => pin.pin(FILES, 'open')]) {
    pin.pin(CHAT, 'open')
    const next = pin.pinToken()
    change()
    expect(pin.undoPin(next, CHAT)).toBe(false)
  }
})

// Files breaks the streak of Chat, and so does the observation of an app that wasn't the observed
// one before.
test('counts consecutive refusals for one app', () => {
  const refusals = [CHAT, CHAT, FILES, CHAT].map((app) => pin.noteUnchosenRefusal(app))
  expect(refusals).toEqual([1, 2, 1, 1])
  pin.observe(CHAT)
  expect(pin.noteUnchosenRefusal(CHAT)).toBe(1)
})

test('ends a run that has been idle for long', () => {
  const epoch = pin.armEpoch()
  now += TASK_FOCUS_IDLE_MS
  expect(pin.armed()).toBe(true)
  pin.touch()
  now += TASK_FOCUS_IDLE_MS
  expect(pin.armed()).toBe(true)
  // The limit itself still counts as armed; one millisecond more ends the run, which also raises
  // the epoch.
  now += 1
  expect([pin.armed(), pin.armEpoch()]).toEqual([false, epoch + 1])
})

test('keeps a run through the longest wait for the user, even when the clock is changed', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  // Uses the default clock, performance.now(), which setSystemTime doesn't move: 30 minutes have
  // passed for it, not a day.
  const waiting = new TaskFocusPin()
  waiting.arm('pay the bill')
  // As long as a sign-in may take, three times in a row.
  vi.advanceTimersByTime(30 * 60_000)
  vi.setSystemTime(Date.now() + 24 * 60 * 60_000)
  expect(waiting.armed()).toBe(true)
})

// A word such as "airport" before "terminal" or a digit after it rules the match out, and "bash"
// needs a word such as "script" after it.
test.each([
  ['open a terminal and list my files', true],
  ['run this in iTerm', true],
  ['write a bash script that renames files', true],
  ['how do I get to the airport terminal', false],
  ['which gate is in terminal 2', false],
  ['plan a birthday bash', false],
])('"%s" names a terminal: %s', (ask, names) => {
  pin.arm(ask)
  expect(pin.snapshot().askNamesTerminal).toBe(names)
})
