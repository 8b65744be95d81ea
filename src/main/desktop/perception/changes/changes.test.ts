/*
 * Tests how screen changes reported by helper processes become answers: which rectangles changed,
 * whether an action has settled, and whether something took over the front. Fake children print
 * the helpers' lines, and a fake clock stamps and times everything, so the expected milliseconds
 * are exact. The last test needs no helper and polls a made-up browser page instead.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { actionSettlePolicy, CLICK_FLOOR_MS } from '../../../../shared/effect-wait/settle-policy.ts'
import { waitForEffect } from '../../../../shared/effect-wait/wait.ts'
import { fakeHelperProcesses } from '../fake-child.testing.ts'
import { LOG_KEEP_MS } from './change-log.ts'
import { createPageReadiness } from './page-ready.ts'
import { createScreenChangeFeed } from './screen-change-feed.ts'
import { waitForTakeover } from './takeover.ts'
import { FAIL_HOLD_MS, FAIL_STREAK_MAX, IDLE_STOP_MS } from './watch-process.ts'
import { createWinEffectFeed } from './win-effect-feed.ts'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => void vi.useRealTimers())

const region = { x: 0, y: 0, w: 100, h: 100 }
const ready = () => ({ ready: true, t: Date.now(), bounds: [0, 0, 1000, 800], pid: 7 })
/**
 * Without arguments `dirty` is empty, which means a change of unknown extent.
 */
const changed = (...dirty: number[][]) => ({
  t: Date.now(),
  status: 'complete',
  dirty,
  mon: [0, 0, 1000, 800],
})

/**
 * `from` is the moment of the ready line. The 10 ms after it matter, because `rectsSince` leaves
 * out a change at exactly the time it is asked about.
 */
function started<Feed extends { keepWatching(): void }>(
  create: (deps: ReturnType<typeof fakeHelperProcesses>['deps']) => Feed,
) {
  const fake = fakeHelperProcesses()
  const feed = create(fake.deps)
  feed.keepWatching()
  fake.child().print(ready())
  const from = Date.now()
  vi.advanceTimersByTime(10)
  return { ...fake, feed, from }
}

it('vouches only for the display and the time that the Mac feed has watched and kept', () => {
  const { feed, child, from } = started(createScreenChangeFeed)
  // The rectangle at x 500 misses the region and is dropped. The second change has no extent, so
  // it counts as the whole region.
  child().print(changed([10, 10, 5, 5], [500, 0, 5, 5]), changed())
  expect(feed.rectsSince(from, region)).toEqual([
    [10, 10, 5, 5],
    [0, 0, 100, 100],
  ])
  // One question starts 1 ms before the watch did; the other is about x 2000, beyond the display's
  // width of 1000.
  expect([feed.rectsSince(from - 1, region), feed.rectsSince(from, { ...region, x: 2000 })]).toEqual([
    null,
    null,
  ])
  // This change is late enough to push the earlier ones out of the log, so its start moves past
  // `from`.
  child().print({ ...changed(), t: Date.now() + LOG_KEEP_MS + 1 })
  expect(feed.rectsSince(from, region)).toBeNull()
})

it('wakes a wait for its own region only, and ends it when the helper exits', async () => {
  const { feed, child } = started(createScreenChangeFeed)
  const [near, far] = [region, { ...region, x: 800 }].map((each) =>
    feed.waitChange({ region: each, timeoutMs: 5000 }),
  )
  // Touches only the region at x 0. The clock stands still from here on, so the far wait can end
  // only through the exit, not through its timeout.
  child().print(changed([10, 10, 5, 5]))
  expect(await near).toMatchObject({ changed: true, available: true })
  child().exit(1)
  expect(await far).toMatchObject({ changed: false, available: false })
})

it.each([
  ['a refusal', [3]],
  ['repeated failures', Array(FAIL_STREAK_MAX).fill(1)],
])('holds off after %s', (_name, codes) => {
  const { deps, child, children } = fakeHelperProcesses()
  const feed = createScreenChangeFeed(deps)
  for (const code of codes) {
    feed.keepWatching()
    child().exit(code)
  }
  // Within the hold no new child may start, so the count stays at one for each exit code.
  feed.keepWatching()
  expect(children).toHaveLength(codes.length)
  vi.advanceTimersByTime(FAIL_HOLD_MS)
  feed.keepWatching()
  child().print(ready())
  vi.advanceTimersByTime(IDLE_STOP_MS)
  expect(children.at(codes.length)?.killed).toBe(true)
})

it('no longer vouches for the time before dropped output on Windows', () => {
  const { feed, child, from } = started(createWinEffectFeed)
  child().print(changed([1, 1, 2, 2]))
  expect(feed.rectsSince(from, region)).toHaveLength(1)
  // The flood of characters makes the feed drop output. The answer must then be null, not a list
  // that might lack changes.
  child().print(changed([10, 10, 50, 50]), 'x'.repeat(2 ** 20))
  expect(feed.rectsSince(from, region)).toBeNull()
})

/**
 * A function, so that `t` is read when the line is printed and not when the table is built.
 */
const dialogOpens = () => ({
  t: Date.now(),
  status: 'ax',
  event: 'window-opened',
  pid: 7,
  ctl: 'window',
  modal: true,
})
// Each gap counts from the line before. The dialog therefore opens at 10 + 300 = 310 ms and the
// wait settles 50 ms later, at 360. The video sends 40 changes 40 ms apart, 1600 ms in all, which
// outlasts the 1200 ms after which the wait gives up.
it.each<[string, [at: number, line: () => object][], object]>([
  [
    'only a caret blinks',
    [[20, () => changed([5, 5, 2, 16])]],
    { status: 'still', elapsedMs: CLICK_FLOOR_MS },
  ],
  [
    'the button flashes and its dialog opens late',
    [
      [10, () => changed([0, 0, 80, 30])],
      [300, dialogOpens],
    ],
    { status: 'settled', elapsedMs: 360, signals: ['ax', 'pixels'] },
  ],
  [
    'a video plays',
    Array(40).fill([40, () => changed([0, 0, 400, 300])]),
    { status: 'moving', elapsedMs: 1200 },
  ],
])('waits after a click when %s', async (_name, script, result) => {
  const { feed, child } = started(createWinEffectFeed)
  const waiting = waitForEffect(
    { ...actionSettlePolicy('click'), kind: 'post-action', after: Date.now() },
    feed.effects,
  )
  for (const [gap, line] of script) {
    vi.advanceTimersByTime(gap)
    child().print(line())
  }
  vi.advanceTimersByTime(2000)
  expect(await waiting).toMatchObject(result)
})

// The ready line named pid 7, so 8 is another app. Pid 1 is also the last argument of
// `waitForTakeover`, and its event counts as no takeover.
it.each([
  [{ event: 'foreground', pid: 8 }, { cause: 'front-app' }],
  [{ event: 'foreground', pid: 7, owned: true }, { cause: 'dialog' }],
  [{ event: 'window-opened', pid: 7, ctl: 'window', top: true }, { cause: 'window' }],
  [{ event: 'window-opened', pid: 7, ctl: 'other', modal: true }, { status: 'none' }],
  [{ event: 'foreground', pid: 1 }, { status: 'none' }],
])('judges a takeover from %o', async (event, result) => {
  const { feed, child } = started(createWinEffectFeed)
  // Starts 1 ms back, since the clock does not move before the event is printed.
  const waiting = waitForTakeover(feed.takeovers, Date.now() - 1, 500, 1)
  child().print({ t: Date.now(), status: 'ax', ...event })
  vi.advanceTimersByTime(500)
  expect(await waiting).toMatchObject(result)
})

// `probe` counts from 0, so the slow page is ready at its twelfth probe. A signature that differs
// each time keeps a loaded page from looking finished.
it.each<[string, (probe: number) => object, string]>([
  ['loads for longer than the short cap', (probe) => ({ ready: probe > 10, signature: 'a' }), 'ready'],
  ['keeps changing', (probe) => ({ ready: true, signature: probe }), 'live'],
  ['never loads', () => ({ ready: false }), 'loading'],
])('waits for a page that %s', async (_name, reportAt, state) => {
  let probes = 0
  const again = async () => ({ ok: true, value: JSON.stringify(reportAt(probes++)) }) as const
  const pages = {
    scriptAccess: () => 'ok' as const,
    probeFrontTab: async () => ({ ...(await again()), again }),
  }
  const settling = createPageReadiness(pages, async () => 'Safari').browserSettle({ maxMs: 400 })
  // The async variant lets promises resolve between timers; the probes need that, as each one is
  // awaited.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await settling).toMatchObject({ available: true, state })
})
