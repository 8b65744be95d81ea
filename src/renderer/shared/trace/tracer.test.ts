import { beforeEach, expect, test, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import type { TraceContext } from '../../../shared/ipc/ipc.ts'
import type { TraceSpan, TraceSpanBatch } from '../../../shared/trace-catalog/span.ts'
import { createTracer, RING_MAX, type TraceBridge } from './tracer.ts'

beforeEach(() => {
  vi.useFakeTimers()
  return () => vi.useRealTimers()
})

/** A page whose clock advances only when the test says so. */
function tracedPage() {
  let nowMs = 1000
  const sent: TraceSpan[] = []
  const contexts: (string | undefined)[] = []
  const bridge = {
    traceContext: (context: TraceContext | null) => void contexts.push(context?.spanId),
    traceSpans: async (batch: TraceSpanBatch) => {
      sent.push(...(Array.isArray(batch) ? batch : batch.spans))
    },
    traceClock: vi.fn(async () => {
      await null
      nowMs += 4
      return { mainMs: 2002 }
    }),
    traceClockAlign: vi.fn(async () => undefined),
  } satisfies TraceBridge
  const tracer = createTracer({ bridge, now: () => nowMs })
  tracer.followAsks(() => 'a1b2c3d4')
  const after = (ms: number) => {
    nowMs += ms
  }
  /** What was sent, each span as its name, start, duration and parent. */
  const told = () => {
    tracer.flush()
    const nameOf = (id?: string) => sent.find((span) => span.id === id)?.name
    return sent.map(({ name, ts, dur, parent }) => [name, ts / 1000, (dur ?? 0) / 1000, nameOf(parent)])
  }
  return { tracer, bridge, sent, contexts, after, told }
}

test('an ask is traced from its start to its end, with the calls under their spans', () => {
  const { tracer, sent, contexts, after, told } = tracedPage()
  const root = tracer.askStart({ source: 'typed', chars: 12, ask: 'what I said' })
  after(10)
  const model = tracer.start('route.model')
  const turn = tracer.start('model.turn')
  tracer.instant('voice.outputPlaying', { ms: 5 }, { parent: null })
  after(10)
  tracer.end(model)
  expect(contexts).toEqual([root.id, model.id, turn.id])
  tracer.end(turn)
  tracer.end(turn)
  tracer.askEnd({ outcome: 'done', route: 'answer' })
  tracer.askEnd({ outcome: 'error' })
  expect(contexts.slice(3)).toEqual([root.id, undefined])
  expect(told()).toEqual([
    ['voice.outputPlaying', 1010, 0, 'ask'],
    ['route.model', 1010, 10, 'ask'],
    ['model.turn', 1010, 10, 'route.model'],
    ['ask', 1000, 20, undefined],
  ])
  expect(new Set(sent.map(({ trace }) => trace))).toEqual(new Set(['a1b2c3d4']))
  expect(sent[0]).toMatchObject({ ph: 'i', lane: 'renderer' })
  expect(sent[3]?.args).toEqual({ source: 'typed', chars: 12, outcome: 'done', route: 'answer' })
})

test('a new ask supersedes the open one and all that is open in it', () => {
  const { tracer, sent } = tracedPage()
  tracer.askStart()
  tracer.start('route.model')
  const second = tracer.askStart()
  expect(sent.map(({ name, args }) => [name, args?.outcome])).toEqual([
    ['route.model', 'superseded'],
    ['ask', 'superseded'],
  ])
  expect(tracer.askRoot).toBe(second)
  expect(second.parent).toBeUndefined()
})

test.each([
  ['up to the model’s part', true, 30],
  ['up to now', false, 50],
])('the local part of the routing runs %s', (_, asksModel, durMs) => {
  const { tracer, after, told } = tracedPage()
  tracer.routeDecided('loop:answer')
  tracer.askStart()
  after(30)
  if (asksModel) tracer.start('route.model')
  after(20)
  tracer.routeDecided('loop:answer')
  tracer.routeDecided('nowhere')
  expect(told()).toEqual([
    ['route.local', 1000, durMs, undefined],
    ['route.local.answer', 1000, durMs, 'route.local'],
    ['route.local', 1000, durMs, undefined],
  ])
})

test.each([
  [{ model_ms: 60, ttfb_ms: 70 }, 540, 60, { modelMs: 60, ttfbMs: 70 }],
  [{ model_ms: 60, ttfb_ms: 10 }, 510, 60, { modelMs: 60, ttfbMs: 10 }],
  [{ model_ms: 160, ttfb_ms: Number.NaN }, 500, 100, { modelMs: 160 }],
  [{ model_ms: 0, ttfb_ms: 10 }, 500, 100, { estimated: true }],
  [undefined, 500, 100, { estimated: true }],
])('places the model’s time %j within its call', (timing, startMs, durMs, args) => {
  const { tracer, sent, told } = tracedPage()
  const call = tracer.start('model.route')
  tracer.remoteChildren(call, { startMs: 500, durMs: 100 }, timing)
  expect(told()).toEqual([['model.turn', startMs, durMs, undefined]])
  expect(sent[0]).toMatchObject({ parent: call.id, args, remote: { offsetMs: startMs - 500 } })
})

test('work runs as it would untraced', async () => {
  const { tracer, sent } = tracedPage()
  const error = new Error('no')
  const fail = () => {
    throw error
  }
  expect(await tracer.span('model.turn', { modelMs: 3 }, () => 7)).toBe(7)
  expect(await tracer.span('nowhere', undefined, async () => 8)).toBe(8)
  await expect(tracer.span('model.turn', undefined, fail)).rejects.toBe(error)
  tracer.flush()
  expect(sent.map(({ args }) => args)).toEqual([{ modelMs: 3 }, { ok: false }])
})

test('lets a span end now and add arguments later, once', () => {
  const { tracer, sent, after, told } = tracedPage()
  const tell = tracer.endLater(tracer.start('model.turn', { modelMs: 1 }), { modelMs: 2, ttfbMs: 2 })
  after(50)
  tell({ ttfbMs: 3 })
  tell({ ttfbMs: 4 })
  expect(told()).toEqual([['model.turn', 1000, 0, undefined]])
  expect(sent[0]?.args).toEqual({ modelMs: 2, ttfbMs: 3 })
})

test('the clock is measured once, with the first ask', async () => {
  const { tracer, bridge } = tracedPage()
  tracer.askStart()
  tracer.askStart()
  await soon.passes(() => expect(bridge.traceClockAlign).toHaveBeenCalled())
  expect(bridge.traceClock).toHaveBeenCalledOnce()
  expect(bridge.traceClockAlign).toHaveBeenCalledWith({
    offsetMs: 1000,
    uncertaintyMs: 2,
    rttMs: 4,
    samples: 1,
  })
})

test('batches spans, and holds them until there is a receiver', () => {
  const { tracer, sent } = tracedPage()
  tracer.instant('voice.outputPlaying')
  expect(sent).toHaveLength(0)
  vi.runAllTimers()
  expect(sent).toHaveLength(1)

  const alone = createTracer({})
  for (let n = 0; n < RING_MAX + 5; n++) alone.instant('voice.outputPlaying', { ms: n })
  const taken: TraceSpan[] = []
  alone.sendTo((batch) => taken.push(...('spans' in batch ? batch.spans : batch)))
  expect([taken.length, taken[0]?.args?.ms]).toEqual([RING_MAX, 5])
})
