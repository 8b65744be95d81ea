/*
 * Runs the real hold, attached context and host together on a fake clock, with a stub for the
 * screen, the capture and the drawing. A test moves the pointer in `desk` through `draw` or
 * `point`, then starts an ask with `ask` and checks which picture and text it gets. `desk` also
 * collects what the host sends out: the trail, the drawing state and the notices.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Display } from '../../../../platform/screen.ts'
import type { Point } from '../../../../shared/desktop/frame.ts'
import type { StrokeStyle } from '../../../../shared/overlay/pointing/draw-stroke.ts'
import { circle, line } from '../../../../shared/overlay/pointing/strokes.testing.ts'
import { POINTING } from '../../../../shared/overlay/pointing/thresholds.ts'
import { createAttachments } from '../../island/attachments.ts'
import { createAttachedContext } from './attached-context.ts'
import { createPointingHold } from './hold.ts'
import { PointingMarkHost } from './host.ts'
import { createNoClickHint } from './no-click-hint.ts'

// The fake clock also drives `Date.now()`, so sampling, the claim window and the expiry of a mark
// advance together.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * The left edge is at 1000 and not at 0, so a position that is not made relative to the display
 * gives wrong fractions.
 */
const DISPLAY = { id: 7, bounds: { x: 1000, y: 0, width: 800, height: 400 } } as Display
/**
 * The box of this circle runs from (1200, 100) to (1280, 180). Its corner is (1200 - 1000) / 800 =
 * 25% from the left and 100 / 400 = 25% from the top.
 */
const LOOP = circle({ x: 1240, y: 140 }, 40)
const MARKED = 'data:image/jpeg;base64,marked'

function pointing({ captureMs = 0 } = {}) {
  // The host's dependencies read this object at each call, so a test can change `pointer` or
  // `busy` in the middle of a hold.
  const desk = {
    pointer: LOOP[0]!,
    busy: false,
    trail: [] as readonly Point[],
    notices: [] as string[],
    drawing: [] as boolean[],
  }
  const hold = createPointingHold()
  const attached = createAttachedContext(
    hold,
    createAttachments({ pickFiles: async () => [], lastOpenAt: () => 0 }, vi.fn()),
  )
  const composite = vi.fn(async (_frame: unknown, _points: readonly Point[], _style: StrokeStyle) => 'marked')
  const host = new PointingMarkHost({
    screen: { pointer: () => desk.pointer, displayNearest: () => DISPLAY },
    hold,
    busy: () => desk.busy,
    onDrawing: (on) => desk.drawing.push(on),
    trail: (points) => Object.assign(desk, { trail: points }),
    // The picture is half the size of the display, so a test can tell screen points from picture
    // pixels.
    capture: () =>
      new Promise((resolve) => setTimeout(resolve, captureMs, { screenshot: 'x', width: 400, height: 200 })),
    composite,
    hintNoClick: createNoClickHint((notice) => desk.notices.push(notice)),
  })

  // Each step advances one sampling interval of 16 ms, so every point is sampled once. With an
  // empty list it only opens the hold.
  function draw(points = LOOP): void {
    host.begin()
    for (const point of points) {
      desk.pointer = point
      vi.advanceTimersByTime(16)
    }
  }

  // Returns with the mark still in the making, because the capture resolves on a timer that has
  // not run yet.
  function point(): void {
    draw()
    host.finish()
  }

  // The context is requested before the clock moves, so its waiting time runs during the two
  // seconds. Those seconds also count against the claim window of a later ask.
  async function ask(id: string, source = 'voice', background = false) {
    attached.notePointingAskStart(id, source)
    const context = attached.attachedContextSettled(id, background)
    await vi.advanceTimersByTimeAsync(2000)
    return context
  }

  return { desk, host, attached, composite, draw, point, ask }
}

it('gives the spoken ask the marked picture and where the mark is, also after long talk', async () => {
  const { desk, host, composite, draw, ask } = pointing({ captureMs: 1000 })
  draw()
  expect(desk.trail.length).toBeGreaterThan(10)
  expect(desk.drawing).toEqual([true])
  // A minute of rest is 3750 samples, far more than the 600 that are kept. The loop survives
  // because a rest keeps only its first and last sample.
  vi.advanceTimersByTime(60_000)
  expect(desk.drawing).toEqual([true, false])
  host.finish()
  expect(desk.trail).toEqual([])
  expect(await ask('a')).toEqual({
    pointing: MARKED,
    images: [MARKED],
    text: expect.stringMatching(
      /circled.*x=1200, y=100, 80x80 .* display 7 \(25% from its left, 25% from its top\)/,
    ),
  })
  // The loop starts at (1280, 140), which is 280 / 800 × 400 = 140 and 140 / 400 × 200 = 70 in
  // picture pixels.
  expect(composite.mock.calls[0]![1][0]).toEqual({ x: 140, y: 70 })
})

it('draws a thin line around an icon', async () => {
  const { host, composite, draw, ask } = pointing()
  draw(circle({ x: 1240, y: 140 }, 12))
  host.finish()
  await ask('a')
  // The circle is about 12 pixels wide in the picture. A tenth of that is raised to the minimum
  // radius of 1.5, which gives a halo of 2.5.
  expect(composite.mock.calls[0]![2].halo).toBeLessThan(3)
})

// The order matters: the typed ask and the background read come first and must leave the mark in
// place, and the foreground read by `a` then uses it up.
it('keeps the mark from a typed ask and from background work, and gives it to one spoken ask', async () => {
  const { attached, point, ask } = pointing()
  point()
  expect(await ask('typed', 'typed')).toEqual({ text: '', images: [] })
  attached.clearAttachments('typed')
  expect(await attached.pointingMarkPending()).toBe(MARKED)
  expect((await ask('a', 'voice', true)).pointing).toBeUndefined()
  expect((await ask('a')).pointing).toBe(MARKED)
  expect((await ask('b')).pointing).toBeUndefined()
  expect(await attached.pointingMarkPending()).toBeNull()
})

type Setup = ReturnType<typeof pointing>
// Each step runs after the keys are released and before the ask reads. The capture takes 100 ms,
// so a step that does not advance the clock happens while the mark is still being made.
it.each<[string, (setup: Setup) => unknown]>([
  ['the ask comes too late', () => vi.advanceTimersByTimeAsync(POINTING.claimMs + 1)],
  ['another hold began before the mark was made', ({ host }) => host.begin()],
  ['Jarn acted on the screen', ({ desk }) => Object.assign(desk, { busy: true })],
  ['the account changed', ({ attached }) => attached.clearAll()],
  [
    'the mark has expired',
    ({ attached }) => {
      // Claiming the hold at once rules out the claim window as the cause. The mark lands after
      // 100 ms, so it has been expired for 100 ms when the ask reads.
      attached.notePointingAskStart('a', 'voice')
      return vi.advanceTimersByTimeAsync(POINTING.ttlMs + 200)
    },
  ],
])('gives no mark when %s', async (_name, happen) => {
  const setup = pointing({ captureMs: 100 })
  setup.point()
  await happen(setup)
  expect((await setup.ask('a')).pointing).toBeUndefined()
})

// The capture ends at 1800 ms, within the two seconds that `ask` lets pass. The mark therefore
// does land, but its hold is closed by then.
it('does not wait long for a slow mark, and drops it when it lands', async () => {
  const { attached, point, ask } = pointing({ captureMs: 1800 })
  point()
  expect((await ask('a')).pointing).toBeUndefined()
  expect(await attached.pointingMarkPending()).toBeNull()
})

it("neither draws nor marks Jarn's own pointer moves or a stranded hold", async () => {
  const { desk, host, draw, ask } = pointing()
  desk.busy = true
  draw()
  expect(desk.trail).toEqual([])
  desk.busy = false
  host.finish()
  expect((await ask('a')).pointing).toBeUndefined()

  draw()
  host.discard('stranded')
  host.finish()
  expect(desk.trail).toEqual([])
  expect((await ask('b')).pointing).toBeUndefined()
  // No timer may be left, which shows that discarding also ended the sampling interval.
  expect(vi.getTimerCount()).toBe(0)
})

it('hints once a minute when a click ends a hold in the middle of a stroke', () => {
  const { desk, host, draw } = pointing()
  draw([])
  host.interrupt()
  expect(desk.notices).toEqual([])
  // The first click shows a hint, the second comes about a second later and stays silent, and the
  // third comes after the full minute.
  for (const waitMs of [0, 1000, 60_000]) {
    vi.advanceTimersByTime(waitMs)
    draw(line([1100, 100], [1300, 200]))
    host.interrupt()
  }
  expect(desk.notices).toHaveLength(2)
})
