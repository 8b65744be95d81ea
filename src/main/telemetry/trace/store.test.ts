/*
 * Checks the limits of the trace store: how many asks it holds, how many spans an ask or the
 * session keeps, and what is dropped first. The loops fill a trace up to its exact limit, so their
 * bounds matter. It also covers the clock shift of an ask's root and the independence of storing
 * from listeners.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { acceptClockReport } from './clock.ts'
import { record } from './spans.ts'
import { SESSION_TRACE_ID, startTracing } from './state.ts'
import { getTrace, heldTraces, onTraceLive, SESSION_SPAN_CAP, TRACE_RING, TRACE_SPAN_CAP } from './store.ts'

beforeEach(() => startTracing({}))

const keepIn = (askId: string, name = 'perception.ax', args = {}) => record(name, { ms: 1, askId, args })

test('evicts the oldest ask for a new one, and does not recreate it', () => {
  // Makes one ask more than fits, which evicts `ask0`.
  for (let n = 0; n <= TRACE_RING; n++) keepIn(`ask${n}`)
  expect(heldTraces().map(({ askId }) => askId)).toEqual(
    Array.from({ length: TRACE_RING }, (_, n) => `ask${n + 1}`),
  )
  expect(keepIn('ask0')).toBeNull()
  // Null for different reasons: the first was evicted, the other two are not valid ids.
  expect([getTrace('ask0'), getTrace('../ask'), getTrace('')]).toEqual([null, null, null])
})

test('keeps the key spans of an ask that exceeds the cap', () => {
  keepIn('long', 'route.model')
  // Adds 4998 spans to the one above, leaving the trace one short of its cap of 5000.
  for (let n = 2; n < TRACE_SPAN_CAP; n++) keepIn('long')
  const heard: string[] = []
  onTraceLive(({ name }) => heard.push(name))
  expect(getTrace('long')).toMatchObject({ capped: false, dropped: 0 })
  // The first of these reaches the cap and is removed at once, the second is refused on arrival.
  // Only the first was added, so listeners hear one 'perception.ax'.
  expect([keepIn('long'), keepIn('long')]).toEqual([null, null])
  keepIn('long', 'ask', { outcome: 'gave_up' })
  const trace = getTrace('long')
  expect(trace?.spans.map(({ name }) => name)).toEqual(['route.model', 'ask'])
  // Recorded are 4999 + 1 + 1 = 5001 spans, without the refused one. Dropped are the 4999 that the
  // cap removed and the refused one, 5000 in all.
  expect(trace).toMatchObject({
    capped: true,
    recorded: TRACE_SPAN_CAP + 1,
    dropped: TRACE_SPAN_CAP,
    ended: true,
    outcome: 'gave_up',
  })
  expect(heard).toEqual(['perception.ax', 'ask'])
})

test('drops the session’s oldest spans and continues', () => {
  // The 2001st span finds the trace full, so the oldest 200 go first and 1801 remain.
  for (let n = 0; n <= SESSION_SPAN_CAP; n++) keepIn(SESSION_TRACE_ID)
  const tenth = SESSION_SPAN_CAP / 10
  expect(getTrace(SESSION_TRACE_ID)).toMatchObject({
    recorded: SESSION_SPAN_CAP + 1,
    dropped: tenth,
    capped: false,
  })
  expect(getTrace(SESSION_TRACE_ID)?.spans).toHaveLength(SESSION_SPAN_CAP + 1 - tenth)
})

test('shifts the root window to this clock only when the offset is precise', () => {
  const rootStart = (askId: string) => {
    record('ask', { ms: 10, startMs: 1000, askId })
    return getTrace(askId)?.rootStartUs
  }
  expect(rootStart('unaligned')).toBe(1_000_000)
  // An uncertainty of 20 ms is too vague, so the root stays at 1000 ms.
  acceptClockReport({ offsetMs: 3, uncertaintyMs: 20 })
  expect(rootStart('vague')).toBe(1_000_000)
  acceptClockReport({ offsetMs: 3, uncertaintyMs: 1 })
  // With the precise offset, the root moves by 3 ms, from 1,000,000 to 1,003,000 µs.
  expect(rootStart('aligned')).toBe(1_003_000)
})

test('stores a span even when a listener throws', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  onTraceLive(() => {
    throw new Error('not listening')
  })
  expect(keepIn('ask1')).not.toBeNull()
})
