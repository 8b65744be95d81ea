import { afterEach, expect, it, vi } from 'vitest'
import { missingTimeOf } from './missing-time.ts'

afterEach(() => void vi.useRealTimers())

it.each([
  ['eleven tonight', 'remind me to call Robin at eleven tonight'],
  ['5.30 tomorrow', 'remind me to call Robin at 5.30 tomorrow'],
  ['this weekend', 'remind me to call Robin (this weekend)'],
  ['as soon as I arrive', 'remind me to call Robin (as soon as I arrive)'],
  ['early tomorrow', 'remind me to call Robin (early tomorrow)'],
  ['in a little while', 'remind me to call Robin (in a little while)'],
  ['on the fifteenth', 'remind me to call Robin (on the fifteenth)'],
  ['on second thought, open Notes', undefined],
  ['weather tomorrow', undefined],
  ['volume to 50', undefined],
  ['when is lunch', undefined],
])('the reply "%s" to "When should I remind you?" makes the ask "%s"', (reply, whole) => {
  vi.useFakeTimers({ now: new Date(2026, 5, 1, 10) })
  expect(missingTimeOf('remind me to call Robin')?.completedBy(reply)).toBe(whole)
})

it.each([
  ['set a timer for a walk', true],
  ['set a timer for one twenty', false],
  ['remind me to check the oven', true],
  ['remind me to check the oven in ten', false],
])('"%s" lacks a time: %s', (ask, lacks) => {
  expect(missingTimeOf(ask) !== null).toBe(lacks)
})
