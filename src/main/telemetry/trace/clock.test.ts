/*
 * Checks how the main process settles on a page's clock offset, by feeding reports and batches
 * into the shared `tracing.clock` and reading back what is kept. Only `Date` is faked, so the age
 * of a measurement moves just when a test sets the time. `startTracing` replaces the state before
 * each test, so no clock carries over.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { preciseNowMs } from '../../../shared/util/precise-clock.ts'
import {
  acceptClockReport,
  answerClockPing,
  CLOCK_LIMIT_MS,
  CLOCK_STALE_MS,
  MAIN_CLOCK_BAND_MS,
} from './clock.ts'
import { ingestWireSpans } from './page-spans.ts'
import { startTracing, tracing } from './state.ts'

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: 1_000_000 })
  startTracing({})
  return () => vi.useRealTimers()
})

const offsetAfter = (report: unknown) => acceptClockReport(report)?.offsetMs

test('keeps the best measurement until it is stale', () => {
  ingestWireSpans({ spans: [], clock: { epochMs: 999_950 } })
  expect(tracing.clock).toMatchObject({ source: 'batch' })
  // A ping replaces a batch estimate however uncertain it is. The negative `rttMs` and fractional
  // `samples` are left out without rejecting the report.
  expect(offsetAfter({ offsetMs: 8, uncertaintyMs: 400, rttMs: -1, samples: 1.5 })).toBe(8)
  expect(tracing.clock).toEqual({
    source: 'ping',
    offsetMs: 8,
    uncertaintyMs: 400 + MAIN_CLOCK_BAND_MS,
    at: 1_000_000,
  })
  ingestWireSpans({ spans: [], clock: { epochMs: 1 } })
  expect(offsetAfter({ offsetMs: 10, uncertaintyMs: 1, rttMs: 2, samples: 8 })).toBe(10)
  expect(tracing.clock).toMatchObject({ rttMs: 2, samples: 8 })
  // With the 1 ms band added, 2.5 loses to the kept 2, while an equal 2 on the next line wins.
  expect(offsetAfter({ offsetMs: 11, uncertaintyMs: 1.5 })).toBe(10)
  expect(offsetAfter({ offsetMs: 12, uncertaintyMs: 1 })).toBe(12)
  vi.setSystemTime(1_000_001 + CLOCK_STALE_MS)
  // Now the kept clock is stale, but a total of 4 exceeds the limit of 3 for a good measurement;
  // the next report totals exactly 3.
  expect(offsetAfter({ offsetMs: 13, uncertaintyMs: 3 })).toBe(12)
  expect(offsetAfter({ offsetMs: 14, uncertaintyMs: 2 })).toBe(14)
})

test.each([
  null,
  [],
  {},
  { offsetMs: '1', uncertaintyMs: 1 },
  { offsetMs: CLOCK_LIMIT_MS + 1, uncertaintyMs: 1 },
  { offsetMs: 1, uncertaintyMs: -1 },
  { offsetMs: Number.NaN, uncertaintyMs: 1 },
])('ignores the report %j', (report) => {
  expect(acceptClockReport(report)).toBeNull()
})

test('follows the wall clock when it is changed', () => {
  for (const now of [1_000_000, 900_000, 5_000_000]) {
    vi.setSystemTime(now)
    for (let n = 0; n < 100; n++) expect(Math.floor(preciseNowMs())).toBe(now)
  }
  expect(answerClockPing()).toEqual({ mainMs: expect.any(Number) })
  startTracing({ enabled: false })
  expect(answerClockPing()).toEqual({ enabled: false })
})
