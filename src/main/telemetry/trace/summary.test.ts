/*
 * Feeds hand-made spans through the real store and checks what the summary functions derive from
 * them: the union of intervals, the split of an ask's time, the overruns and the listing order.
 * Expected ids such as s0 come from a span's position in the list that a test keeps.
 */
import { beforeEach, expect, test } from 'vitest'
import type { TraceSpan } from '../../../shared/trace-catalog/span.ts'
import { startTracing } from './state.ts'
import { getTrace, keep } from './store.ts'
import { listTraces, traceSummary, unionLength } from './summary.ts'

// The tests reuse ids such as ask1, so each needs to start without the spans of the one before.
beforeEach(() => startTracing({ sessionId: 'run1' }))

/**
 * Takes milliseconds and stores microseconds, the unit of ts and dur. The last element overrides
 * any field, which is how a test makes an instant, sets a parent or adds args. Parents may be
 * named before they are kept, as s7 is for s0.
 */
function keepAll(
  askId: string,
  spans: [name: string, startMs: number, ms: number, more?: Partial<TraceSpan>][],
) {
  for (const [n, [name, startMs, ms, more]] of spans.entries()) {
    const span = {
      name,
      trace: askId,
      id: `s${n}`,
      lane: 'main',
      ts: startMs * 1000,
      dur: ms * 1000,
      ...more,
    }
    keep(span, getTrace(askId)!)
  }
}

// In the first case 0–10 adds 10, 5–15 adds 5, 15–20 adds 5 and the empty interval nothing. The
// second case is unsorted, holds one interval within another and has one that ends before it
// starts.
test.each([
  [[], 0],
  [
    [
      [0, 10],
      [5, 15],
      [15, 20],
      [30, 30],
    ],
    20,
  ],
  [
    [
      [8, 9],
      [0, 10],
      [20, 25],
      [22, 21],
    ],
    15,
  ],
] as [[number, number][], number][])('%j cover %d', (intervals, length) => {
  expect(unionLength(intervals)).toBe(length)
})

// The remote model.turn and the background encode don't count as explained time. What remains
// covers 100–400 and 400–850, so 750 of the 1000 ms are explained.
test('summarises where an ask’s time went', () => {
  keepAll('ask1', [
    ['perception.observe', 100, 300, { parent: 's7' }],
    ['perception.ax', 150, 100, { parent: 's0' }],
    ['model.turn', 400, 400, { parent: 's4', remote: { offsetMs: 5 } }],
    ['perception.encode', 900, 50, { args: { background: true } }],
    ['deliberation.turn', 400, 450, { parent: 's7' }],
    ['voice.outputPlaying', 500, 0, { ph: 'i', dur: undefined }],
    ['transport.ipc', 500, 0, { ph: 'f', dur: undefined }],
    ['ask', 0, 1000, { args: { outcome: 'done' } }],
  ])
  expect(traceSummary('ask1')).toMatchObject({
    outcome: 'done',
    ended: true,
    wallMs: 1000,
    spans: 6,
    instants: 1,
    turns: 1,
    modelCalls: 1,
    byCategory: { perception: { totalMs: 450, selfMs: 350 }, model: { totalMs: 450, selfMs: 50 } },
    violations: [],
    unattributedMs: 250,
    clock: null,
  })
  expect(traceSummary('ask1')?.criticalPath).toMatchObject([
    { name: 'ask', selfMs: 250 },
    { name: 'deliberation.turn', startMs: 400, durMs: 450, selfMs: 50 },
    { name: 'model.turn', lane: 'main' },
  ])
  expect(traceSummary('ask2')).toBeUndefined()
})

test('an overrun within one of the same name is reported once', () => {
  keepAll('ask1', [
    ['perception.observe', 0, 9000],
    ['perception.ax', 0, 8000, { parent: 's0' }],
    ['perception.observe', 0, 7000, { parent: 's1' }],
    ['perception.pageReady', 0, 700, { args: { capMs: 300 } }],
    ['perception.pageReady', 0, 8000, { parent: 's5', args: { capMs: 8000 } }],
    ['perception.settle', 0, 8000, { parent: 's4' }],
  ])
  expect(traceSummary('ask1')?.violations).toMatchObject([
    { spanId: 's0', durMs: 9000, budgetMs: 1500, targetMs: 300 },
    { spanId: 's1', name: 'perception.ax' },
  ])
})

// The trace starts at 5 ms with s3, but s3 has a parent and can't be the root. Of the parentless
// spans s1 and s2 both start at 10, and the first one kept wins.
test('a trace without its ask counts from its earliest span', () => {
  keepAll('ask1', [
    ['perception.ax', 20, 10],
    ['perception.observe', 10, 70],
    ['perception.format', 10, 5],
    ['perception.format', 5, 5, { parent: 's0' }],
  ])
  expect(traceSummary('ask1')).toMatchObject({ wallMs: 70, criticalPath: [{ id: 's1', startMs: 5 }] })
})

// The instant at 2500 extends ask2 to 500 ms, although its one complete span ends at 2005.
test('lists the newest ask first and the session last', () => {
  keepAll('session', [['perception.ax', 0, 1]])
  keepAll('ask1', [['perception.ax', 1000, 5]])
  keepAll('ask2', [
    ['perception.ax', 2000, 5],
    ['voice.outputPlaying', 2500, 0, { ph: 'i', dur: undefined }],
  ])
  expect(listTraces()).toMatchObject([
    { askId: 'ask2', startedAt: '1970-01-01T00:00:02.000Z', durationMs: 500, spans: 2 },
    { askId: 'ask1', kind: 'ask', durationMs: 5, ended: false },
    { askId: 'session', kind: 'session' },
  ])
})
