/*
 * Checks which trace and parent an adopted span gets: a waiting or current span, else the open
 * ask, else the session trace. Asks are opened and closed by feeding diagnostic lines to
 * scrubDiagLine, spans come from spans.ts, and getTrace shows where they landed. Only Date is
 * faked, so start times can be compared as offsets from T0.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { DIAG_TAG } from '../../../shared/diag/diag.ts'
import { scrubDiagLine } from '../diag/events.ts'
import { adopt, adoptHelperLine, awaitAdopted } from './adoption.ts'
import { end, record, run, start } from './spans.ts'
import { SESSION_TRACE_ID, startTracing } from './state.ts'
import { getTrace } from './store.ts'

const T0 = Date.parse('2026-03-01T10:00:00Z')
const at = (ms: number) => vi.setSystemTime(T0 + ms)
const diag = (e: string, id: string) => scrubDiagLine(`${DIAG_TAG} ${JSON.stringify({ e, id })}`)
const namesIn = (trace: string) => getTrace(trace)?.spans.map(({ name }) => name)

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: T0 })
  startTracing({})
  return () => {
    diag('ask.end', '')
    vi.useRealTimers()
  }
})

test('nests a helper span under the span that awaits it', () => {
  const shot = run({ askId: 'one', spanId: 'p1' }, () => start('perception.screenshot'))
  const release = awaitAdopted('perception.encode', shot)
  // The duration is in milliseconds and the trace holds microseconds, so 12 becomes 12,000. The
  // tags array is left out of the arguments because it is an object.
  const encode = () =>
    adoptHelperLine('{"span":"perception.encode","dur":12,"kb":80,"tags":["x"],"who":"me"}\n')
  expect(encode()).toBe(true)
  expect(getTrace('one')?.spans).toMatchObject([
    { name: 'perception.encode', parent: shot?.id, lane: 'native', dur: 12_000, args: { kb: 80 } },
  ])

  // Now two open spans await the same name. The parent is ambiguous, so the helper span goes to
  // the session as background work, unless the current context names one of them.
  const other = run({ askId: 'two', spanId: 'p1' }, () => start('perception.screenshot'))
  const releaseOther = awaitAdopted('perception.encode', other)
  expect(encode()).toBe(true)
  run({ askId: 'two', spanId: other?.id ?? '' }, encode)
  expect(getTrace(SESSION_TRACE_ID)?.spans).toMatchObject([{ args: { kb: 80, background: true } }])
  expect(getTrace('two')?.spans).toMatchObject([{ parent: other?.id }])

  // With the first span released, the other is the single candidate again. Once that one ends it
  // no longer counts, even before its release.
  release()
  encode()
  expect(namesIn('two')).toHaveLength(2)
  end(other)
  encode()
  releaseOther()
  expect(namesIn(SESSION_TRACE_ID)).toHaveLength(2)
})

test('assigns background work to the ask that was open when it began', () => {
  diag('ask.start', 'ask-a')
  const look = (startMs: number) => adopt('perception.observe', { ms: 5, startMs: T0 + startMs })?.trace
  // The ask opened at T0: a start 10 ms earlier belongs to the session, a start at exactly T0 to
  // the ask.
  expect([look(-10), look(0), look(100), look(300)]).toEqual([SESSION_TRACE_ID, 'ask-a', 'ask-a', 'ask-a'])

  // The ask turns out to span 50 to 250 ms. Background spans that start outside it, at 0 and 300,
  // move to the session, and the one at 100 stays.
  record('ask', { ms: 200, startMs: T0 + 50, askId: 'ask-a' })
  const started = (trace: string) => getTrace(trace)?.spans.map(({ ts }) => ts / 1000 - T0)
  expect(started('ask-a')).toEqual([100, 50])
  expect(started(SESSION_TRACE_ID)).toEqual([-10, 0, 300])
  expect(getTrace('ask-a')).toMatchObject({ recorded: 2, ended: true })
  // The time lies within the ask, but its trace has ended and takes no more spans.
  expect(look(150)).toBe(SESSION_TRACE_ID)

  at(1000)
  diag('ask.start', 'ask-b')
  diag('ask.end', 'ask-b')
  expect(look(1100)).toBe(SESSION_TRACE_ID)
})

test('accepts a child span that starts before the ask, but not after it', () => {
  const parent = run({ askId: 'ask-a', spanId: 'p1' }, () => start('perception.screenshot'))
  // The ask covers 0 to 100 ms. Unlike background work, a child with a known parent may start
  // early, so -20 stays, while 500 moves to the session.
  for (const startMs of [-20, 20, 500]) adopt('perception.encode', { ms: 5, startMs: T0 + startMs, parent })
  record('ask', { ms: 100, startMs: T0, askId: 'ask-a' })
  expect(namesIn('ask-a')).toEqual(['perception.encode', 'perception.encode', 'ask'])
  expect(namesIn(SESSION_TRACE_ID)).toEqual(['perception.encode'])
})

// In turn: plain text, no duration, a negative duration, JSON cut short, no span name, and null,
// which Object() turns into an empty object.
test.each([
  'screenshot ready',
  '{"span":"perception.encode"}',
  '{"span":"perception.encode","dur":-1}',
  '{"span":"perception.encode","dur":',
  '{"ok":true}',
  null,
])('ignores the line %j', (line) => {
  expect(adoptHelperLine(line)).toBe(false)
})

// With a duration of 10, reading T0 as the end puts the start at -10. The line may also be an
// object that is already parsed.
test('reads a line’s time as the start, or as the end when the reader says so', () => {
  const line = { span: 'perception.encode', dur: 10, t: T0 }
  adoptHelperLine(line)
  adoptHelperLine(line, { tIsEnd: true })
  expect(getTrace(SESSION_TRACE_ID)?.spans.map(({ ts }) => ts / 1000 - T0)).toEqual([0, -10])
})
