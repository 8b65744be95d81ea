import { expect, test } from 'vitest'
import { isAppSwitchChord } from './app-switch-chord.ts'
import { isUserActive, selfCausedFrontChange, userInputIdleFrom } from './user-idle.ts'

const NOW = 1_000_000
const heard = (lastInputAt: number, inputAvailable = true) => ({ inputAvailable, lastInputAt })

test('the input tap tells idleness, then the system, then nothing', () => {
  expect(userInputIdleFrom(heard(NOW - 300), 20, NOW)).toEqual({ source: 'tap', idleMs: 300 })
  expect(userInputIdleFrom(heard(NOW + 5), 20, NOW)).toEqual({ source: 'tap', idleMs: 0 })
  expect(isUserActive(userInputIdleFrom(heard(0), 0, NOW))).toBe(false)
  expect(userInputIdleFrom(heard(NOW, false), 20, NOW)).toEqual({ source: 'os', idleMs: 20_000 })
  expect(userInputIdleFrom(null, Number.NaN, NOW)).toEqual({ source: 'none', idleMs: -1 })
})

test('only the tap shows that the user is there: the system also counts Jarn’s own input', () => {
  expect(isUserActive({ source: 'tap', idleMs: 100 })).toBe(true)
  expect(isUserActive({ source: 'os', idleMs: 100 })).toBe(false)
})

test('a front change is the run’s own when nobody has touched anything since it acted', () => {
  const change = {
    front: 'Chat',
    isJarn: false,
    idle: { source: 'tap', idleMs: 900 },
    sinceActionMs: 500,
  } as const
  expect(selfCausedFrontChange(change)).toBe('Chat')
  for (const differs of [
    { sinceActionMs: 1000 },
    { isJarn: true },
    { expected: 'Notes' },
    { front: ' ' },
    { idle: { source: 'os', idleMs: 900 } as const },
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
