/*
 * Checks how spans are opened, nested, ended and refused, by reading them back from the store.
 * Every test starts with a new session, and some start another midway to switch to strict mode or
 * turn tracing off. Spans reach the store when they end, so a child comes before its parent in the
 * list.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { beforeEach, expect, test, vi } from 'vitest'
import type { TraceArgRule } from '../../../shared/trace-catalog/catalog.ts'
import { TRACE_CATALOG } from '../../../shared/trace-catalog/catalog.ts'
import { redactTraceArgs } from './redact.ts'
import { end, record, run, span, start } from './spans.ts'
import { startTracing } from './state.ts'
import { getTrace } from './store.ts'

const ASK = { askId: 'ask1', spanId: 'page-span' }
/**
 * `getTrace` creates the trace of an unknown ask, so an ask without spans gives an empty list.
 */
const spansOf = (id: string) => getTrace(id)?.spans ?? []

beforeEach(() => startTracing({}))

test('nests the spans of overlapping work under their own parents', async () => {
  // The two asks wait for different times, so the quick one ends while the slow one is still open.
  // Each must still find its own parent after every await.
  const look = (askId: string, ms: number) =>
    run({ askId, spanId: 'page-span' }, () =>
      span('perception.observe', undefined, async () => {
        await wait(ms)
        span('perception.format', undefined, () => {})
        await span('perception.ax', undefined, () => wait(ms), { endArgs: () => ({ rows: ms }) })
        return ms
      }),
    )
  expect(await Promise.all([look('slow', 15), look('quick', 5)])).toEqual([15, 5])
  for (const [askId, rows] of [
    ['slow', 15],
    ['quick', 5],
  ] as const) {
    // `observe` is last because it ends after both of its children.
    const [format, ax, observe] = spansOf(askId)
    expect(observe).toMatchObject({ name: 'perception.observe', parent: 'page-span', trace: askId })
    expect(format).toMatchObject({ name: 'perception.format', parent: observe?.id })
    expect(ax).toMatchObject({ name: 'perception.ax', parent: observe?.id, args: { rows } })
    expect(observe?.dur).toBeGreaterThanOrEqual((ax?.dur ?? 0) + (format?.dur ?? 0))
  }
})

test('rethrows the work’s error and marks its span as failed', async () => {
  const error = new Error('no such window')
  const failNow = () => {
    throw error
  }
  // With tracing off, the work must still run and fail with the same error, but leave no span.
  for (const traced of [true, false]) {
    startTracing({ enabled: traced })
    await run(ASK, async () => {
      expect(() => span('perception.ax', undefined, failNow)).toThrow(error)
      // `toBe` demands the very same error object, not a wrapped copy.
      await expect(span('perception.ax', undefined, async () => failNow())).rejects.toBe(error)
    })
    expect(spansOf('ask1').map(({ args }) => args)).toEqual(traced ? [{ ok: false }, { ok: false }] : [])
  }
})

test('ends a handle once, merging the end’s arguments over the start’s', () => {
  const handle = run(ASK, () => start('perception.screenshot', { thumb: true, kb: 1, via: 'helper' }))
  // The arguments are merged before they are redacted. The unlisted `via` therefore replaces
  // 'helper' and is then removed, so the start's value does not come back. NaN is removed as well,
  // and `kb` becomes 2.
  end(handle, { kb: 2, available: Number.NaN, via: 'somebody said' })
  // Ignored, since the handle has already ended.
  end(handle, { kb: 3 })
  end(null)
  expect(spansOf('ask1')).toHaveLength(1)
  expect(spansOf('ask1')[0]?.args).toEqual({ thumb: true, kb: 2 })
})

test('a span that was measured elsewhere keeps its times', () => {
  const times = (measure: { ms: number; startMs?: number; endMs?: number }) => {
    const kept = record('perception.ax', { ...measure, askId: 'ask1', parent: null })
    return kept && [kept.ts, kept.dur, kept.parent]
  }
  // The start is 1000 − 40 = 960 ms, kept as 960,000 µs. The null parent leaves the span without
  // one.
  expect(times({ ms: 40, endMs: 1000 })).toEqual([960_000, 40_000, undefined])
  expect(times({ ms: 40, startMs: 1000 })).toEqual([1_000_000, 40_000, undefined])
  expect([-1, Number.NaN, Number.POSITIVE_INFINITY].map((ms) => times({ ms }))).toEqual([null, null, null])
  expect([times({ ms: 1, startMs: Number.NaN }), times({ ms: 1, endMs: Number.NaN })]).toEqual([null, null])
  // Outside a `run` and without an `askId`, there is no trace to put the span in.
  expect(record('perception.ax', { ms: 1 })).toBeNull()
})

test('an action is recorded only under its open danger gate', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  run(ASK, () => {
    const gate = start('executor.dangerGate', { kind: 'type', via: 'loop' })
    const action = start('executor.action', { kind: 'type' }, { parent: gate })
    expect(action?.parent).toBe(gate?.id)
    end(gate)
    // A gate that has ended no longer counts, even when it is passed explicitly.
    expect(start('executor.action', {}, { parent: gate })).toBeNull()
    expect(start('executor.action')).toBeNull()
    // Two refusals give a single warning per session.
    expect(warn.mock.calls).toEqual([
      ['[jarn-trace] dropped executor.action with no open executor.dangerGate parent'],
    ])
    // The new session also resets the warning flag; in strict mode a refusal throws instead.
    startTracing({ strict: true })
    expect(() => start('executor.action')).toThrow('(use gatedExecution)')
  })
})

test('warns once about an unknown name and still runs the work', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The spy of an earlier test may still be in place with its calls, which would spoil the counts
  // below.
  warn.mockClear()
  run(ASK, () => {
    expect(span('route.local.nowhere', undefined, () => 7)).toBe(7)
    expect(span('route.local.nowhere', undefined, () => 8)).toBe(8)
    // Every object inherits `toString`, so a careless lookup in the catalogue would find it.
    expect(span('toString', undefined, () => 9)).toBe(9)
    // One warning for each of the two names, not for each of the three calls.
    expect(warn).toHaveBeenCalledTimes(2)
    for (let n = 0; n < 100; n++) start(`unknown.${n}`)
    // The limit is 50 names: the two above and the first 48 of these.
    expect(warn).toHaveBeenCalledTimes(50)
  })
  startTracing({ strict: true })
  expect(() => span('nowhere', undefined, () => 7)).toThrow(
    '[jarn-trace] unknown span "nowhere": add it to src/shared/trace-catalog',
  )
})

test('every text that the catalogue lists passes the redactor', () => {
  const lost: string[] = []
  for (const [name, { args }] of Object.entries(TRACE_CATALOG)) {
    for (const [key, rule] of Object.entries<TraceArgRule>(args)) {
      // A rule that is a string has no list of texts to check.
      if (typeof rule === 'string') continue
      // Collects the failures, so that one run names every lost text.
      for (const text of rule) if (redactTraceArgs(name, { [key]: text })[key] !== text) lost.push(text)
    }
  }
  expect(lost).toEqual([])
})
