/*
 * Drives the ask diagnostics through their exported functions and checks what comes out: the
 * events written to the console, the tracked `ask_ended` properties and the flags. The diagnostics
 * keep the open ask and the last results in module state that the tests share, so the setup
 * empties the collected output and the cleanup ends an ask that is still open. Flags, route limits
 * and ask shapes are also tested on their own, with tables of values at their limits.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { DIAG_TAG } from '../../../shared/diag/diag.ts'
import type { TrackRequest } from '../../../shared/ipc/diagnostics.ts'
import {
  askCounters,
  currentAskId,
  diagAskEnd,
  diagAskStart,
  diagLaneAsk,
  diagNote,
  diagRoute,
  diagRouteIfUnset,
  diagRungCursor,
  lastAskEndProps,
  lastAskFlags,
  noteAbortCause,
  noteAsk,
  noteScreenTurn,
} from './ask-diagnostics.ts'
import { type AskCounters, flagsForAsk, freshCounters } from './ask-flags.ts'
import { askShapes } from './ask-shapes.ts'
import { routeSloCheck } from './route-objective.ts'

let events: Record<string, unknown>[]
const tracked: TrackRequest[] = []
const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})

beforeEach(() => {
  // Time stands still unless a test advances it, so durations such as 700 and 1000 ms can be
  // compared exactly.
  vi.useFakeTimers()
  vi.stubGlobal('window', {
    jarn: { track: (request: TrackRequest) => tracked.push(request), onDiagCollect: () => {} },
  })
  // An event is logged as a tag followed by JSON. Kinds that begin with "ia." are left out, so the
  // expected lists hold only the ask's own events.
  vi.spyOn(console, 'log').mockImplementation((line: string) => {
    const event = JSON.parse(line.slice(DIAG_TAG.length))
    if (!event.e.startsWith('ia.')) events.push(event)
  })
  events = []
  tracked.length = 0
  warn.mockClear()
  // Vitest runs the returned function after the test. The ask is ended first, while the stubbed
  // window can still take its tracking call and the clock is still fake.
  return () => {
    diagAskEnd('done')
    vi.unstubAllGlobals()
    vi.useRealTimers()
  }
})

test('logs an ask from its start to its end', () => {
  const id = diagAskStart('realtime-tool', 'reply to her mail')
  expect(currentAskId()).toMatch(/^[\da-f]{8}$/)
  // A provisional route gives no `verdictMs`. The first decided one does, 700 ms after the start;
  // the change to "teach" doesn't, and the late provisional route is ignored.
  diagRouteIfUnset('connector', 'gmail-guess')
  vi.advanceTimersByTime(700)
  diagRoute('connector', 'gmail-reply')
  vi.advanceTimersByTime(300)
  diagRoute('teach', 'changed')
  diagRouteIfUnset('chat', 'late')
  diagNote('ptt.head.gap', 40)
  // The metrics at the end name no turns, so these three are reported.
  askCounters().spentTurns += 3
  noteAsk({ effectVerified: true })
  // This owner is not the open ask, so nothing ends. The next call matches: its NaN `shots` is
  // dropped, and the 1000 ms that passed win over the 5 it claims. The third call finds no open
  // ask.
  diagAskEnd('done', { wallMs: 5, clicks: 2 }, { askId: 'another' })
  diagAskEnd('done', { wallMs: 5, clicks: 2, shots: Number.NaN }, { askId: id })
  diagAskEnd('error')

  expect(events).toEqual([
    { e: 'ask.start', id, source: 'realtime-tool', chars: 17, shapes: [], _t: 'reply to her mail' },
    { e: 'ask.route', id, route: 'connector', reason: 'gmail-guess' },
    { e: 'ask.route', id, route: 'connector', reason: 'gmail-reply', verdictMs: 700 },
    { e: 'ask.route', id, route: 'teach', reason: 'changed' },
    { e: 'note', id, kind: 'ptt.head.gap', n: 40 },
    { e: 'ask.end', id, outcome: 'done', turns: 3, wallMs: 1000, clicks: 2, flags: [] },
    { e: 'ask.outcome', id, ...lastAskEndProps() },
  ])
  expect(tracked).toEqual([{ event: 'ask_ended', props: lastAskEndProps() }])
  expect(lastAskEndProps()).toEqual({
    ask_id: id,
    route: 'teach',
    reason_code: 'changed',
    outcome: 'done',
    lane: 'realtime',
    turns: 3,
    wall_ms: 1000,
    task_category: 'teach',
    task_family: 'learn',
    task_category_source: 'route',
    done_basis: 'effect_verified',
  })
})

test('ends the open ask with a reason when a new one starts', () => {
  const first = diagAskStart('voice', 'one')
  // Must come before the second start, which ends the first ask and reads its notes.
  noteAbortCause('user_new_ask')
  const second = diagAskStart('typed', 'two')
  expect(events.map(({ e, id, outcome }) => [e, id, outcome])).toEqual([
    ['ask.start', first, undefined],
    ['ask.end', first, 'superseded'],
    ['ask.outcome', first, 'superseded'],
    ['ask.start', second, undefined],
  ])
  expect(lastAskEndProps()).toMatchObject({ abort_cause: 'user_new_ask' })
  // Becomes the reason code only because the ask ends as "gave_up"; after "done" the route's
  // reason would be used.
  diagRungCursor('memory')
  // `endErrorClass` wins over both the "step" of the metrics and the "planner" noted here.
  noteAsk({ errorClass: 'planner', endErrorClass: 'network', guardKind: 'secret' })
  askCounters().routeTimeout = true
  diagAskEnd('gave_up', { errorClass: 'step', errorKind: 'x1' })
  expect(lastAskEndProps()).toMatchObject({
    reason_code: 'memory',
    error_class: 'network',
    error_kind: 'x1',
    give_up_class: 'guard_blocked',
  })
  expect(lastAskFlags()).toEqual(['route-timeout'])
})

test('tracks a lane’s ask only while the controller has none', () => {
  const lane = diagLaneAsk('voice', 'build my site', 'background-project', 'app-fast-path')
  expect(diagLaneAsk('voice', 'and this', 'x', 'y')).toBeUndefined()
  const next = diagAskStart('voice', 'what time is it')
  // The start of `next` has already superseded the lane's ask. This late end carries the lane's
  // own id, so it leaves `next` open.
  lane?.end('done')
  expect(currentAskId()).toBe(next)
})

// The rows sit on both sides of the limits: 30,000 ms is not slow but 30,001 is, two open menus
// pass but three don't, and a wait is long from 8000 ms. A "teach" verdict has a limit of its own,
// 4000 ms. The comparison also fixes the order of the flags.
test.each<[Partial<AskCounters & { wallMs: number }>, string[]]>([
  [{}, []],
  [{ wallMs: 30_000, openMenus: 2, longestWaitMs: 7999, waitTurns: 1, screenshotOnlyTurns: 2 }, []],
  [
    {
      wallMs: 30_001,
      openMenus: 3,
      waitTurns: 2,
      screenshotOnlyTurns: 3,
      perceptionReplaced: 1,
      parrotedBeats: 1,
    },
    ['slow', 'menu-hunting', 'long-waits', 'screenshot-only-turns', 'perception-narration', 'parroted-beat'],
  ],
  [{ longestWaitMs: 8000, unsubmittedTypes: 1 }, ['long-waits', 'unsubmitted-typed-prompt']],
  [{ route: 'teach', verdictMs: 4000 }, []],
  [{ route: 'teach', verdictMs: 4001 }, ['slow-teach']],
  [
    { route: 'chat', verdictMs: 1501, focusRefusal: 'jarn-frontmost' },
    ['focus-jarn-frontmost', 'slow-verdict'],
  ],
  [
    { openMenus: Number.NaN, focusRefusal: 'jarn-frontmost-after-retry' },
    ['focus-jarn-frontmost-after-retry'],
  ],
])('%j is flagged %j', (counters, flags) => {
  // The row is spread last, so its values replace the zero `wallMs` and the fresh counters.
  expect(flagsForAsk({ wallMs: 0, ...freshCounters(), ...counters })).toEqual(flags)
})

test('rate-limits warnings about slow routes', () => {
  const check = (verdictMs: number, route: string, at: number) => routeSloCheck(verdictMs, route, at)
  expect([check(1500, 'chat', 0), check(Number.NaN, 'chat', 0)]).toEqual([false, false])
  // The result tells of the breach even when the warning is withheld. The one at 59,999 ms is only
  // counted, and shows up as "+1 more" in the warning at 60,000, although that is for another
  // route. The unknown route name is logged as "other".
  expect([
    check(1600.4, 'chat', 0),
    check(2000, 'chat', 59_999),
    check(2000, 'Open my bank', 60_000),
  ]).toEqual([true, true, true])
  expect(warn.mock.calls).toEqual([
    ['[jarn-slo] route verdict ms=1600 slo=1500 route=chat breached'],
    ['[jarn-slo] route verdict ms=2000 slo=1500 route=other breached (+1 more since the last alert)'],
  ])
  // A "teach" verdict is not passed to the route check, so even an hour adds no third warning.
  diagAskStart('voice', 'teach me')
  vi.advanceTimersByTime(3_600_000)
  diagRoute('teach', 'asked')
  expect(warn).toHaveBeenCalledTimes(2)
})

test('flags an ask by its own turns on the screen, also when it fails at once', () => {
  const ask_id = diagAskStart('typed', 'export it')
  const turn = { ask_id, kind: 'screen_turn', menus: 1, waitMs: 0 } as const
  // Belongs to another ask, so its nine menus are ignored; counted here, they would add
  // "menu-hunting".
  noteScreenTurn({ ...turn, ask_id: 'earlier', menus: 9 })
  noteScreenTurn({ ...turn, waitMs: 9000, idle: 'waited' })
  for (let n = 0; n < 3; n++) noteScreenTurn({ ...turn, menus: 0, idle: 'looked' })
  diagAskEnd('error')
  expect(lastAskFlags()).toEqual(['long-waits', 'screenshot-only-turns'])

  // The new ask starts with fresh counters: three menus give their flag, and the long wait before
  // leaves no trace.
  noteScreenTurn({ ...turn, ask_id: diagAskStart('typed', 'export it'), menus: 3 })
  diagAskEnd('error')
  expect(lastAskFlags()).toEqual(['menu-hunting'])
})

// Asking how to quit Spotify is only an explanation, though the same words alone count as "media"
// and "close".
test.each([
  ['1 + 1', ['arithmetic']],
  ['What time is it?', ['clock']],
  ['play some jazz', ['media']],
  ['quit Spotify', ['media', 'close']],
  ['how do I quit Spotify', ['explanation']],
  ['please open Notes', ['open']],
])('the ask %j has the shapes %j', (ask, shapes) => {
  expect(askShapes(ask)).toEqual(shapes)
})
