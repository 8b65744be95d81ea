/*
 * Checks the conversion of recorded spans into trace viewer events, first one span at a time
 * through `traceToChrome` and then a whole trace through `chromeEventsOf`. The single-span cases
 * change one base span and use 1000 µs as the origin, so its start of 1500 becomes 500. The last
 * test goes through `record` and the store, so it also covers the header and the lane names.
 */
import { beforeEach, expect, test } from 'vitest'
import type { TraceSpan } from '../../../shared/trace-catalog/span.ts'
import { acceptClockReport } from './clock.ts'
import { chromeEventsOf, traceToChrome } from './export.ts'
import { record } from './spans.ts'
import { startTracing } from './state.ts'
import { getTrace } from './store.ts'

beforeEach(() => startTracing({ sessionId: 'run1' }))

const SPAN: TraceSpan = { name: 'perception.ax', trace: 'ask1', id: 'm1', lane: 'main', ts: 1500, dur: 20.4 }

// The duration 20.4 is rounded to 20, and the span's real id wins over an argument that is also
// called `spanId`.
test.each<[string, Partial<TraceSpan>, object]>([
  [
    'a complete span',
    { parent: 'p1', args: { rows: 3, spanId: 'other' } },
    { ph: 'X', ts: 500, dur: 20, args: { rows: 3, traceId: 'ask1', spanId: 'm1', parentSpanId: 'p1' } },
  ],
  ['a span without a duration', { dur: undefined }, { ph: 'X', dur: 0 }],
  ['an instant', { ph: 'i', dur: undefined }, { ph: 'i', s: 't' }],
  ['the start of a flow', { ph: 's', flowId: 'f1' }, { ph: 's', id: 'f1' }],
  ['the end of a flow', { ph: 'f', flowId: 'f1' }, { ph: 'f', id: 'f1', bp: 'e' }],
  ['a time from afar', { remote: { offsetMs: 7 } }, { args: { remote: true, offsetMs: 7 } }],
  ['a loop without a number', { loop: 'other' }, { tid: 1 }],
])('%s becomes an event', (_, change, event) => {
  expect(traceToChrome({ ...SPAN, ...change }, 1000)).toMatchObject(event)
})

// Each change alone must be enough to refuse the span. For example, `ts: 999` lies 1 µs before the
// origin, and `ph: 's'` lacks the flow id that a flow needs.
test.each<Partial<TraceSpan>>([
  { name: 'nowhere' },
  { trace: '' },
  { id: 'a/b' },
  { parent: '' },
  { lane: 'toString' },
  { ts: 999 },
  { dur: -1 },
  { ph: 'M' as 'X' },
  { ph: 's' },
])('a span with %j is left out', (change) => {
  expect(traceToChrome({ ...SPAN, ...change }, 1000)).toBeNull()
})

test('exports a trace’s metadata and lane names, with times from its first span', () => {
  acceptClockReport({ offsetMs: 2, uncertaintyMs: 1, rttMs: 1, samples: 8 })
  record('perception.ax', { ms: 10, startMs: 2000, askId: 'ask1' })
  // This span is stored and counted, so the header says 3 spans, but its unknown lane keeps it out
  // of the events.
  record('perception.ax', { ms: 1, startMs: 2005, askId: 'ask1', lane: 'nowhere' })
  // The ask is recorded last yet starts first, so 1990 ms becomes the origin and the span from
  // 2000 ms lands at 10,000 µs.
  record('ask', { ms: 50, startMs: 1990, askId: 'ask1', args: { outcome: 'done' } })
  const events = chromeEventsOf(getTrace('ask1')!)
  expect(events[0]).toMatchObject({
    name: 'jarn.trace',
    ph: 'M',
    args: {
      version: 1,
      kind: 'ask',
      sessionId: 'run1',
      askId: 'ask1',
      t0Ms: 1990,
      spans: 3,
      recorded: 3,
      dropped: 0,
      ended: true,
      outcome: 'done',
      clockOffsetMs: 2,
      clockSource: 'ping',
      clockSamples: 8,
    },
  })
  const lanes = events.filter(({ name }) => name === 'process_name').map(({ pid, args }) => [pid, args.name])
  expect(lanes).toEqual([
    [1, 'renderer'],
    [2, 'main'],
    [3, 'native'],
  ])
  expect(events.slice(-2)).toMatchObject([
    { name: 'perception.ax', ts: 10_000, dur: 10_000, pid: 2 },
    { name: 'ask', ts: 0, dur: 50_000, pid: 1 },
  ])
})
