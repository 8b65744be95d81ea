import { expect, test } from 'vitest'
import { isAppSwitchChord } from './app-switch-chord.ts'
import { isUserActive, selfCausedFrontChange, userInputIdleFrom } from './user-idle.ts'

const NOW = 1_000_000
const heard = (lastInputAt: number, inputAvailable = true) => ({ inputAvailable, lastInputAt })

test('reads idle time from the input tap, then the system, else reports none', () => {
  expect(userInputIdleFrom(heard(NOW - 300), 20, NOW)).toEqual({ source: 'tap', idleMs: 300 })
  expect(userInputIdleFrom(heard(NOW + 5), 20, NOW)).toEqual({ source: 'tap', idleMs: 0 })
  expect(isUserActive(userInputIdleFrom(heard(0), 0, NOW))).toBe(false)
  expect(userInputIdleFrom(heard(NOW, false), 20, NOW)).toEqual({ source: 'os', idleMs: 20_000 })
  expect(userInputIdleFrom(null, Number.NaN, NOW)).toEqual({ source: 'none', idleMs: -1 })
})

test('detects an active user only by the tap, because the system also counts Jarn’s input', () => {
  expect(isUserActive({ source: 'tap', idleMs: 100 })).toBe(true)
  expect(isUserActive({ source: 'os', idleMs: 100 })).toBe(false)
})

test('attributes a front change to the run when there was no user input since it acted', () => {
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
