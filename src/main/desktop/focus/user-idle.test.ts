/*
 * Checks how idle readings are made from the input tap or the system's count, and what is
 * concluded from them about the user and about a change of the front application. The readers get
 * fake sources and a clock that stands still or is moved by hand, so the second of doubt in the
 * system's count can be tested exactly. The chords that switch applications are tested as well.
 */
import { expect, test } from 'vitest'
import { isAppSwitchChord } from './app-switch-chord.ts'
import { createUserIdle, isUserActive, isUserActiveSince, selfCausedFrontChange } from './user-idle.ts'

/** Reads the idle time `msAgo` after Jarn's last input. */
function idleAfterJarn(msAgo: number, systemIdleSeconds: number, tap: { lastInputAt: number } | null = null) {
  const now = 1_000_000
  return createUserIdle({
    // The tap's time is given relative to now, so -300 means input 300 ms ago.
    tap: () => tap && { inputAvailable: true, lastInputAt: now + tap.lastInputAt },
    systemIdleSeconds: () => systemIdleSeconds,
    lastSynthInputAt: () => now - msAgo,
    now: () => now,
  })()
}

// At 3400 ms and 3 seconds, the last input may be 4000 ms old, which is before Jarn's. It isn't
// counted as the user's, and the new reader reports its idle time of an hour.
test.each([
  ['the user types after Jarn', 5000, 0, true],
  ['only Jarn has typed', 500, 0, false],
  ['the last input was Jarn’s, some seconds ago', 3400, 3, false],
  ['the user typed some seconds ago', 9000, 4, false],
  ['the system can’t tell', 9000, Number.NaN, false],
])('knows whether the user is active when %s', (_, msAgo, seconds, isActive) => {
  expect(isUserActive(idleAfterJarn(msAgo, seconds))).toBe(isActive)
})

test.each([
  ['has typed since', 'tap', 300, 1000, true],
  ['has typed only before', 'tap', 1500, 1000, false],
  ['has typed since, and paused', 'tap', 2500, 5000, false],
  ['is typing, as the system says', 'os', 0, 5000, true],
  ['has perhaps typed only before, as the system says', 'os', 0, 800, false],
  ['can’t be observed', 'none', -1, 5000, false],
] as const)(
  'knows whether the user is active since a time when the user %s',
  (_, source, idleMs, ago, active) => {
    // A system reading of 0 may mean 1000 ms: later than a time 5000 ms ago, but not certainly
    // later than one 800 ms ago.
    expect(isUserActiveSince({ source, idleMs }, Date.now() - ago)).toBe(active)
  },
)

test('prefers the input tap, which knows the time', () => {
  expect(idleAfterJarn(100, 0, { lastInputAt: -300 })).toEqual({ source: 'tap', idleMs: 300 })
  expect(isUserActive(idleAfterJarn(5000, 0, { lastInputAt: -5000 }))).toBe(false)
})

test('keeps the time of the user’s input while Jarn acts', () => {
  let now = 1_000_000
  let synthAt = 0
  const userIdle = createUserIdle({
    tap: () => null,
    systemIdleSeconds: () => 0,
    lastSynthInputAt: () => synthAt,
    now: () => now,
  })
  expect(userIdle()).toEqual({ source: 'os', idleMs: 0 })
  now += 1500
  // Jarn's input now hides the user's, so the reader must count on from the moment it remembered.
  synthAt = now
  expect(userIdle()).toEqual({ source: 'os', idleMs: 1500 })
})

test('attributes a front change to the run when there was no user input since it acted', () => {
  const change = {
    front: 'Chat',
    isJarn: false,
    idle: { source: 'tap', idleMs: 900 },
    sinceActionMs: 500,
  } as const
  // The user's 900 ms of idleness exceed the 500 ms since the action; with 1000 ms they no longer
  // do.
  expect(selfCausedFrontChange(change)).toBe('Chat')
  for (const differs of [
    { sinceActionMs: 1000 },
    { isJarn: true },
    { expected: 'Notes' },
    { front: ' ' },
    { idle: { source: 'none', idleMs: -1 } as const },
  ])
    expect(selfCausedFrontChange({ ...change, ...differs })).toBeNull()
})

test.each([
  ['cmd+tab', true],
  ['Command+Shift+Tab', true],
  ['meta + tab', true],
  ['ctrl+tab', false],
  ['cmd+alt+tab', false],
  ['tab', false],
  ['cmd+t', false],
])('%s switches apps: %s', (chord, is) => {
  expect(isAppSwitchChord(chord)).toBe(is)
})
