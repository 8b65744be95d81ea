/*
 * Checks what the main process accepts from a page's batch of spans. `ingestWireSpans` rebuilds
 * each span from known fields, drops the invalid ones and reports both counts, and the store shows
 * what was really kept.
 */
import { beforeEach, expect, test } from 'vitest'
import { ingestWireSpans, WIRE_BATCH_MAX } from './page-spans.ts'
import { SESSION_TRACE_ID, startTracing } from './state.ts'
import { getTrace } from './store.ts'

beforeEach(() => startTracing({}))

const SPAN = { name: 'route.model', trace: 'ask1', id: 'p1', ts: 5, dur: 2 }

test('keeps only the valid fields of a page’s span', () => {
  // The page claims the lane `main` but is filed under `renderer`. The unknown `owner`, `ask` and
  // `host` fields vanish without costing the span its place, and the second span gets its loop
  // although it names none.
  const batch = [
    {
      ...SPAN,
      parent: 'p0',
      lane: 'main',
      loop: 'voice',
      args: { ok: true, ask: 'my secret' },
      remote: { offsetMs: 3, host: 'x' },
      owner: 'me',
    },
    { name: 'voice.outputPlaying', trace: 'ask1', id: 'p2', ts: 6, ph: 'i' },
  ]
  expect(ingestWireSpans(batch)).toEqual({ accepted: 2, dropped: 0 })
  expect(getTrace('ask1')?.spans).toEqual([
    {
      name: 'route.model',
      trace: 'ask1',
      id: 'p1',
      parent: 'p0',
      lane: 'renderer',
      loop: 'voice',
      ts: 5,
      dur: 2,
      ph: 'X',
      args: { ok: true },
      remote: { offsetMs: 3 },
    },
    {
      name: 'voice.outputPlaying',
      trace: 'ask1',
      id: 'p2',
      lane: 'renderer',
      loop: 'voice',
      ts: 6,
      ph: 'i',
      args: {},
    },
  ])
})

// One flaw is enough to drop a span, including a missing duration on a complete span or an attempt
// to write into the session's trace.
test.each([
  null,
  { ...SPAN, name: 'nowhere' },
  { ...SPAN, name: 'executor.action' },
  { ...SPAN, trace: SESSION_TRACE_ID },
  { ...SPAN, trace: '../../x' },
  { ...SPAN, id: '' },
  { ...SPAN, parent: null },
  { ...SPAN, ts: -1 },
  { ...SPAN, dur: undefined },
  { ...SPAN, ph: 'M' },
  { ...SPAN, ph: 's' },
])('%j is dropped', (span) => {
  expect(ingestWireSpans({ spans: [span] })).toEqual({ accepted: 0, dropped: 1 })
})

test('reads a batch up to its limit, and only while tracing', () => {
  // Spans beyond the limit are not read at all, so the five extra ones do not count as dropped
  // either.
  const spans = Array.from({ length: WIRE_BATCH_MAX + 5 }, () => SPAN)
  expect(ingestWireSpans(spans)).toEqual({ accepted: WIRE_BATCH_MAX, dropped: 0 })
  expect(ingestWireSpans('spans')).toEqual({ accepted: 0, dropped: 0 })
  startTracing({ enabled: false })
  expect(ingestWireSpans([SPAN])).toEqual({ accepted: 0, dropped: 0 })
})
