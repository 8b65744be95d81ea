/*
 * Checks how an ask for a timer or reminder that names no time is recognised, and how the user's
 * reply is worked into it. An exact time goes before the task, a vague one goes in brackets after
 * it, and a reply that is an ask of its own gives undefined.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { missingTimeOf } from './missing-time.ts'

// Runs after a failed assertion too, so a pinned clock can't leak into the next test.
afterEach(() => void vi.useRealTimers())

it.each([
  ['eleven tonight', 'remind me at eleven tonight to call Robin'],
  ['5.30 tomorrow', 'remind me at 5.30 tomorrow to call Robin'],
  ['ten minutes', 'remind me in ten minutes to call Robin'],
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
  // Months count from zero, so this is 10:00 on 1 June 2026, and "eleven tonight" still lies
  // ahead.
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

// An exact time replaces the first " to ", so "half an hour" gains "in " and lands before "log
// in", clear of the task's own "in".
it.each([
  ['remind me to buy it', 'tomorrow at six', 'remind me to buy it (tomorrow at six)'],
  ['remind me to buy this', 'Friday', 'remind me to buy this (Friday)'],
  [
    'set a reminder to check where the keys are',
    'at six',
    'set a reminder at six to check where the keys are',
  ],
  ['remind me to log in', 'half an hour', 'remind me in half an hour to log in'],
])('"%s" and the reply "%s" make the ask "%s"', (ask, reply, whole) => {
  vi.useFakeTimers({ now: new Date(2026, 5, 1, 10) })
  expect(missingTimeOf(ask)?.completedBy(reply)).toBe(whole)
})
