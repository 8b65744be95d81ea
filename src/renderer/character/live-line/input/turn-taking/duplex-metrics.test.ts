/*
 * Checks which marks a turn keeps and which it overwrites, and how the summary treats missing and
 * old values. Times are passed in explicitly, so the results don't depend on the clock.
 */
import { expect, test } from 'vitest'
import { DuplexMetricsTracker } from './duplex-metrics.ts'

test('a turn keeps its first audio and first onset, and its latest mood and stop', () => {
  const tracker = new DuplexMetricsTracker()
  tracker.markSpeechEnd(1000, 'release')
  tracker.markFirstAudio(1300, 'calm')
  tracker.markFirstAudio(1900, 'warm')
  tracker.markMergedEarlyTurn()
  tracker.markBargeIn(2000, 2040, { itemId: 'item_1', audioEndMs: 700 })
  // The stop latency runs from the first onset to the latest stop: 2090 - 2000 = 90. The reply
  // latency stays 1300 - 1000 = 300 despite the later audio at 1900.
  expect(tracker.formatTurnLog(tracker.markBargeIn(2050, 2090))).toBe(
    '[jarn-duplex] turn=#1 v2v=300ms bargeInStop=90ms truncate=item_1@700ms merged=true mood=warm endpoint=release',
  )
})

test('audio without a user turn starts a turn that has no reply latency', () => {
  const tracker = new DuplexMetricsTracker()
  expect(tracker.formatTurnLog(tracker.markFirstAudio(500))).toBe('[jarn-duplex] turn=#1')
  expect(tracker.summary().v2v).toMatchObject({ n: 0, mean: Number.NaN, p95: Number.NaN })
})

test('the summary covers only the latest turns', () => {
  const tracker = new DuplexMetricsTracker(4)
  // Five turns with room for four push out the 999. Of 10, 20, 30, 40 the 95th percentile sits at
  // position 2.85, so 30 + 0.85 × 10 = 38.5.
  for (const latency of [999, 40, 10, 30, 20]) {
    tracker.markSpeechEnd(0)
    tracker.markFirstAudio(latency)
  }
  expect(tracker.allTurns().map(({ turnId }) => turnId)).toEqual([2, 3, 4, 5])
  expect(tracker.summary().v2v).toMatchObject({
    n: 4,
    mean: 25,
    p50: 25,
    p95: expect.closeTo(38.5),
    min: 10,
    max: 40,
  })
})
