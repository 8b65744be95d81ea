/*
 * Tests the clock that times an exchange with the user from its start to its end. Marks, samples
 * and ask events go in while fake timers move the time; the clock's log lines are caught and
 * parsed into `events`, which the tests compare. One test follows a full spoken exchange, a table
 * covers ways in which one can end, and the rest check measurements and output outside an open
 * exchange.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { DIAG_TAG } from '../../../shared/diag/diag.ts'
import { createInteractionClock } from './interaction-clock.ts'

const T0 = 1_000_000
let events: Record<string, unknown>[]

beforeEach(() => {
  vi.useFakeTimers({ now: T0 })
  events = []
  vi.spyOn(console, 'log').mockImplementation((line: string) => {
    // A log line is the tag followed by JSON, so the tag is cut off before parsing.
    events.push(JSON.parse(line.slice(DIAG_TAG.length)))
  })
  // Vitest runs the returned function after the test, which brings the real timers back.
  return () => vi.useRealTimers()
})

const wait = (ms: number) => vi.advanceTimersByTime(ms)
const HOUR = 3_600_000

test('logs a spoken exchange by its stages, from the key press to the last word', () => {
  const clock = createInteractionClock()
  const ia = clock.interactionBegin('mic')
  expect(ia).toMatch(/^[\da-f]{9}$/)
  for (const stage of ['release', 'captureStop', 'asrCommit', 'asrFinal'] as const) {
    wait(100)
    expect(clock.interactionMark(stage)).toBe(true)
  }
  clock.onAskEvent('ask.start', { id: 'ask1', source: 'voice' })
  clock.onAskEvent('ask.route', { id: 'ask1' })
  // Carries another ask's id, so no `firstAction` time may show up in the record below.
  clock.onAskEvent('ask.firstAction', { id: 'other' })
  wait(100)
  expect(clock.interactionMark('firstAudible')).toBe(true)
  wait(100)
  // The first audible moment stays at 500 ms; a repeat is refused.
  expect(clock.interactionMark('firstAudible')).toBe(false)
  clock.interactionBytes('audio', 2000)
  clock.interactionTokens({ cacheRead: 50 })
  clock.interactionFallback('asr-batch')
  expect(clock.interactionSample('voice.finalToSend', 12.6, { n: 3, ok: true })).toBe(true)
  // The outcome is cut to 24 characters: "done " takes 5, which leaves room for 19 of the 30 x's.
  clock.onAskEvent('ask.end', { id: 'ask1', outcome: `done ${'x'.repeat(30)}`, turns: 2 })
  wait(10_000)
  // Output may end more than once, and the last mark wins: 900 ms is replaced by 10,600, which is
  // also the total.
  clock.interactionMark('outputEnd', T0 + 900)
  clock.interactionMark('outputEnd')
  wait(10_000)
  expect(events).toEqual([
    { e: 'ia.sample', ia, id: 'ask1', m: 'voice.finalToSend', ms: 13, n: 3, ok: true, cold: true },
    {
      e: 'ia.end',
      ia,
      id: 'ask1',
      kind: 'mic',
      cold: true,
      outcome: `done ${'x'.repeat(19)}`,
      totalMs: 10_600,
      turns: 2,
      samples: 1,
      fallbacks: ['asr-batch'],
      pressMs: 0,
      releaseMs: 100,
      captureStopMs: 200,
      asrCommitMs: 300,
      asrFinalMs: 400,
      askStartMs: 400,
      routeMs: 400,
      firstAudibleMs: 500,
      askEndMs: 600,
      outputEndMs: 10_600,
      audioBytes: 2000,
    },
  ])
})

type Clock = ReturnType<typeof createInteractionClock>

test.each<[string, (clock: Clock) => void, object[]]>([
  ['a capture without an ask', (clock) => clock.interactionMark('captureStop'), [{ outcome: 'no-ask' }]],
  [
    'a capture that is answered at once',
    (clock) => {
      clock.interactionMark('captureStop')
      clock.interactionMark('firstAudible')
      wait(60_000)
      clock.interactionMark('outputEnd')
    },
    [{ outcome: 'answered', totalMs: 60_000 }],
  ],
  ['a key that is held for ever', () => {}, [{ outcome: 'timeout' }]],
  [
    'a capture that came to nothing',
    (clock) => clock.interactionAbandon('no-speech'),
    [{ outcome: 'no-speech' }],
  ],
  [
    'an ask from elsewhere',
    (clock) => {
      // A typed ask closes the open mic exchange as `no-ask` and begins its own, which
      // `interactionAbandon` then leaves running until `ask.end`.
      clock.onAskEvent('ask.start', { id: 'ask1', source: 'typed' })
      clock.interactionAbandon('no-speech')
      clock.onAskEvent('ask.end', { id: 'ask1', outcome: 'done' })
    },
    [
      { outcome: 'no-ask', kind: 'mic' },
      { outcome: 'done', kind: 'typed', id: 'ask1', cold: false, gapMs: 0 },
    ],
  ],
  [
    'a second exchange',
    (clock) => {
      clock.interactionBegin('anything')
      clock.interactionEnd('tap')
    },
    [
      { outcome: 'superseded', fallbacks: ['superseded'] },
      { outcome: 'tap', kind: 'other' },
    ],
  ],
])('%s ends the exchange', (_, happen, ended) => {
  const clock = createInteractionClock()
  clock.interactionBegin('mic')
  happen(clock)
  // Long enough for the clock's own time limits to close what is still open.
  wait(HOUR)
  expect(events).toMatchObject(ended)
  expect(events).toHaveLength(ended.length)
})

test('logs a measurement by itself when no exchange is open', () => {
  const clock = createInteractionClock()
  expect(clock.interactionMark('release')).toBe(false)
  expect(clock.interactionSample('voice.finalToSend', Number.NaN)).toBe(false)
  expect(clock.interactionSample('other' as 'voice.finalToSend', 1)).toBe(false)
  clock.onAskEvent('ask.start', { id: 'ask1', source: 'typed' })
  clock.interactionEnd('cancelled')
  events = []
  // The sample has no `ia` but keeps the id of the last ask, and a negative time is logged as 0.
  clock.interactionSample('voice.finalToSend', -4)
  expect(events).toEqual([{ e: 'ia.sample', id: 'ask1', m: 'voice.finalToSend', ms: 0 }])
})

test('output belongs to the exchange that it began in', () => {
  const clock = createInteractionClock()
  expect(clock.interactionOwnsOutput(T0)).toBe(false)
  clock.interactionBegin('mic')
  expect([clock.interactionOwnsOutput(T0 - 1), clock.interactionOwnsOutput(T0)]).toEqual([false, true])
})
