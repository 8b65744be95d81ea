/*
 * Exercises the guard that ties a run's input to the window it last observed, with a settable
 * clock and idle reading in place of the system's. Before each test the observation 'look' of
 * WINDOW is recorded at time 1000. Checks change the guard's state: a refusal drops the
 * observation and a permitted input is timestamped, so the order of calls within a test matters.
 */
import { beforeEach, expect, test } from 'vitest'
import type { UserIdleReading } from '../../../shared/ipc/registry.ts'
import { ANY_FRONT, ComputerFocusGuard } from './computer-focus-guard.ts'
import type { WindowOwner } from './focus-owner.ts'

/**
 * WINDOW and SIBLING share pid 7 and differ in window id, which makes them two windows of one
 * process. OTHER_APP differs in both.
 */
const WINDOW = { pid: 7, windowId: 1 }
const SIBLING = { pid: 7, windowId: 2 }
const OTHER_APP = { pid: 8, windowId: 3 }
const NOTES = { name: 'Notes', bundle: 'com.apple.Notes' }
const CHAT = { name: 'Chat', bundle: 'chat' }

let now: number
let idle: UserIdleReading
let guard: ComputerFocusGuard
beforeEach(() => {
  now = 1000
  // A minute without user input is far longer than the 500 ms that tests let pass after a run's
  // input, so by default a new window is credited to the run.
  idle = { source: 'tap', idleMs: 60_000 }
  // The closures read the variables at each call, so a test can change the time or the idle
  // reading after the guard is built.
  guard = new ComputerFocusGuard({ idle: () => idle, now: () => now })
  guard.recordObservation('look', WINDOW)
})

const check = (owner: WindowOwner | null, captureOnly = false, id = 'look') =>
  guard.check(id, async () => owner, captureOnly)
const refusal = (word: string) => expect.objectContaining({ ok: false, focusChanged: true, refusal: word })

test('allows input into the observed window, and none after a refusal', async () => {
  expect(await check(WINDOW)).toBeNull()
  expect(await check(OTHER_APP)).toEqual(refusal('wrong-window'))
  // The refusal above has dropped the observation, so even the right window is now refused, as
  // stale.
  expect(await check(WINDOW)).toEqual(refusal('stale'))
  expect(guard.diagnostic('look')).toEqual({ token: 'missing', owner: null, captureOnly: false })
})

test.each<[string, () => Promise<unknown>, string]>([
  ['no window has the focus', () => check(null), 'wrong-window'],
  [
    'the focus can’t be read',
    () => guard.check('look', () => Promise.reject(new Error('gone'))),
    'wrong-window',
  ],
  ['the look is an older one', () => check(WINDOW, false, 'before'), 'stale'],
  [
    'another look was taken meanwhile',
    () =>
      guard.check('look', async () => {
        // The new record has the same id and window, yet the check is stale: after the read the
        // guard compares the record object itself, not its contents.
        guard.recordObservation('look', WINDOW)
        return WINDOW
      }),
    'stale',
  ],
])('input is refused when %s', async (_, act, word) => {
  expect(await act()).toEqual(refusal(word))
})

test('requires a new observation of a window that the run’s input opened', async () => {
  // This permitted input is stamped with time 1000. Without that stamp the guard would not credit
  // the sibling window to the run and would answer 'wrong-window'.
  await check(WINDOW)
  now += 500
  expect(await check(SIBLING)).toEqual({
    ok: false,
    captureRequired: true,
    error:
      'The previous action opened a new window. This input was not executed; observe the new window before replanning.',
  })
  // The check above has bound the guard to SIBLING for observation only, so a check without input
  // passes while the next one, for input, is stale.
  expect(await check(SIBLING, true)).toBeNull()
  expect(await check(SIBLING)).toEqual(refusal('stale'))
})

test.each<[string, UserIdleReading]>([
  ['the user clicked since', { source: 'tap', idleMs: 100 }],
  ['the system tells of later input', { source: 'os', idleMs: 0 }],
  ['nothing tells of input', { source: 'none', idleMs: -1 }],
])('another window of the app is refused when %s', async (_, reading) => {
  await check(WINDOW)
  now += 500
  // The input was let through 500 ms ago, so an idle time of 100 ms means that the user acted
  // after it.
  idle = reading
  expect(await check(SIBLING)).toEqual(refusal('wrong-window'))
})

test('accepts another window of the same app after the run’s input, but not another app', async () => {
  expect(guard.afterAction('look', WINDOW)).toBe('unchanged')
  // With this reading the test above refuses the sibling. Here it passes, because afterAction has
  // marked a window change as pending and the idle time is not consulted.
  idle = { source: 'none', idleMs: -1 }
  expect(await check(SIBLING, true)).toBeNull()

  guard.recordObservation('next', WINDOW)
  expect(guard.afterAction('next', SIBLING)).toBe('capture')
  expect(guard.diagnostic('next')).toEqual({ token: 'current', owner: SIBLING, captureOnly: true })
  guard.recordObservation('last', WINDOW)
  expect(guard.afterAction('last', OTHER_APP)).toBe('refused')
  expect(guard.diagnostic('last').token).toBe('missing')
})

test('allows no input after an observation without a window, before or after its app appears', async () => {
  guard.recordBootstrap('blind', NOTES)
  // A windowless observation replaces the one of WINDOW, so 'look' is superseded by 'blind' rather
  // than missing.
  expect(guard.diagnostic('look')).toMatchObject({ token: 'superseded', captureOnly: true })
  expect(guard.bootstrapCurrent('blind')).toBe(true)
  // A failed adoption leaves the windowless observation in place, so the next call can still bind
  // it.
  expect(guard.adoptBootstrap('blind', null)).toBe(false)
  expect(guard.adoptBootstrap('blind', WINDOW)).toBe(true)
  expect(await check(WINDOW, true, 'blind')).toBeNull()
  expect(await check(WINDOW, false, 'blind')).toEqual(refusal('stale'))

  guard.recordBootstrap('blind', NOTES)
  expect(await check(WINDOW, false, 'blind')).toEqual(refusal('stale'))
})

test('completes an activation at its target, and ends the observation when a third app appears', async () => {
  const position = (state: { name: string; bundle: string; owner: WindowOwner | null }) =>
    guard.activationPosition(
      'look',
      async () => state,
      ({ name }) => name === 'Chat',
    )
  expect(await position({ ...NOTES, owner: WINDOW })).toBe('source')
  expect(await position({ ...CHAT, owner: OTHER_APP })).toBe('target')
  expect(await position({ name: 'Files', bundle: '', owner: { pid: 9, windowId: 4 } })).toBe('refused')
  expect(guard.diagnostic('look').token).toBe('missing')

  guard.recordObservation('old', WINDOW)
  // The observation is replaced during the read. The result is refused although the target
  // matches, and the new observation must survive, since the refusal belongs to the old one.
  const replaced = guard.activationPosition(
    'old',
    async () => {
      guard.recordObservation('new', WINDOW)
      return { ...CHAT, owner: OTHER_APP }
    },
    () => true,
  )
  expect(await replaced).toBe('refused')
  expect(guard.diagnostic('new').token).toBe('current')
})

test('waits for an expected app until it appears or times out', () => {
  guard.setExpectedFront('Word')
  // Notes is not the awaited app, but its window has the observed pid 7, so it still counts as the
  // owner's front.
  expect(guard.classifyFront(NOTES, WINDOW, now)).toEqual({
    ownerFront: true,
    expectedFront: 'Word',
    arrived: false,
  })
  expect(guard.classifyFront({ name: 'Microsoft Word', bundle: 'word' }, OTHER_APP, now)).toEqual({
    ownerFront: false,
    expectedFront: 'Microsoft Word',
    arrived: true,
  })
  expect(guard.expectedFront()).toBeNull()
  guard.setExpectedFront('Word')
  now += 10 * 60_000
  expect(guard.expectedFront()).toBeNull()
})

test('expects any next app only once a different one is in front', () => {
  guard.recordBootstrap('blind', NOTES)
  guard.setExpectedFront(ANY_FRONT)
  expect(guard.classifyFront(NOTES, null, now)).toEqual({ ownerFront: true, arrived: false })
  // A front without a name differs from Notes but cannot count as an arrival, so the expectation
  // stays open for Chat below.
  expect(guard.classifyFront({ name: '', bundle: '' }, null, now).arrived).toBe(false)
  expect(guard.classifyFront(CHAT, OTHER_APP, now)).toMatchObject({ expectedFront: 'Chat', arrived: true })
})

test('attributes no window to the run when the clock fails', async () => {
  const broken = new ComputerFocusGuard({
    idle: () => {
      throw new Error('no power monitor')
    },
    now: () => now,
  })
  broken.recordObservation('look', WINDOW)
  // Sets the time of the last input, without which the next check would be refused before it
  // reached the failing clock.
  await broken.check('look', async () => WINDOW)
  expect(await broken.check('look', async () => SIBLING)).toEqual(refusal('wrong-window'))
})
