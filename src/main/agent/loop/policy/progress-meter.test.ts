/*
 * Replays short strings of named events on a fresh meter, then checks the reason it gives and that
 * the budget may grow on "progress" alone.
 */
import { expect, test } from 'vitest'
import { stepResult } from '../../../../shared/loop/plan/builders.testing.ts'
import { createProgressMeter, type ProgressMeter } from './progress-meter.ts'

/**
 * "look" is passed as the read tool, so a verified look moves nothing.
 */
const finish =
  (tool: string, state: 'verified' | 'failed', key = '') =>
  (meter: ProgressMeter) =>
    meter.step(stepResult({ id: 'a', tool }, state), key, ['look'])

const EVENTS: Record<string, (meter: ProgressMeter) => void> = {
  act: finish('computer', 'verified'),
  same: finish('computer', 'verified', 'click'),
  read: finish('look', 'verified'),
  answer: finish('answer', 'verified'),
  fail: finish('computer', 'failed'),
  idle: (meter) => meter.beat({ progressed: false }),
  poll: (meter) => meter.beat({ key: 'screenshot', progressed: true }),
  mark: (meter) => meter.mark(),
}

// The limit is 2, so the third "same" trips it (3 > 2), and neither the mark nor the act after it
// clears that. Three polls pass, as their key is never counted.
test.each([
  ['read answer', 'no_progress'],
  ['act mark', 'no_progress'],
  ['act fail', 'failed'],
  ['fail act', 'progress'],
  ['act idle', 'stalled'],
  ['same same', 'progress'],
  ['same same same mark act', 'repeating'],
  ['poll poll poll', 'progress'],
])('after "%s" the meter says %s', (events, why) => {
  const meter = createProgressMeter(2)
  for (const event of events.split(' ')) EVENTS[event]!(meter)
  expect([meter.why(), meter.canExtend()]).toEqual([why, why === 'progress'])
})
