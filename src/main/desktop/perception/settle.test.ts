/*
 * Runs the wait that follows a click against invented screens, with fake timers so that every
 * duration is exact. A screen is a function from the milliseconds since the click to a picture 20
 * pixels wide, and settleAfterClick feeds it to createSettle through a stubbed glance. The stubbed
 * helper reports 'unavailable' unless a test overrides it, which sends the wait down its
 * picture-comparing path.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { QuietWaitResult } from './live/records.ts'
import { createSettle } from './settle.ts'

const PIXELS = 200
const NOWHERE = { x: -100, y: -100 }
const plain = new Uint8Array(PIXELS)
/**
 * One changed pixel is within the three that are tolerated, although its step of 40 is above the
 * level limit of 12.
 */
const withCaret = plain.with(7, 40)
const withDialog = new Uint8Array(PIXELS).fill(200, 0, 80)

const pointerAt = (ms: number) => ({ x: Math.floor(ms / 50) % 20, y: 5 })
/**
 * Draws a square of five by five around the pointer, which moves one column every 50 ms. Its
 * changes stay within the pointer's reach and are ignored.
 */
const withPointer = (ms: number) => {
  const { x, y } = pointerAt(ms)
  return plain.map((_, at) =>
    Math.abs((at % 20) - x) < 3 && Math.abs(Math.floor(at / 20) - y) < 3 ? 200 : 0,
  )
}
/**
 * Six pixels of row 3 change, close to the resting pointer at (0, 5). They count, because the
 * pointer's surroundings are left out only when it has moved.
 */
const changing = (ms: number) => new Uint8Array(PIXELS).fill(ms % 250, 60, 66)

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

/** Waits for the effect of a click, and returns how the wait ended and how long it took. */
async function settleAfterClick(
  screen: (ms: number) => Uint8Array | null,
  {
    pointer = () => NOWHERE,
    takeoverMs = Number.POSITIVE_INFINITY,
    pictureMs = 0,
    maxMs = 1200,
    ...watched
  }: {
    pointer?(ms: number): typeof NOWHERE
    takeoverMs?: number
    pictureMs?: number
    maxMs?: number
  } & Partial<QuietWaitResult> = {},
) {
  const clickedAt = Date.now()
  const sinceClick = () => Date.now() - clickedAt
  const glance = vi.fn(async () => {
    if (pictureMs) await new Promise((resolve) => setTimeout(resolve, pictureMs))
    const grey = screen(sinceClick())
    return grey && { grey, width: 20, pointer: pointer(sinceClick()) }
  })
  const settle = createSettle({
    live: {
      waitForQuiet: async () => ({
        status: 'unavailable',
        frames: 0,
        dirtyFrames: 0,
        elapsedMs: 0,
        ...watched,
      }),
    },
    activeDisplay: () => ({}) as never,
    glance,
    hasTakenOver: () => sinceClick() >= takeoverMs,
  })
  const settling = settle({ after: clickedAt, floorMs: 350, quietMs: 50, maxMs })
  // The time is taken when the wait ends; after the clock has been advanced it would read 3000 for
  // every case.
  const ended = settling.then((result) => ({
    ...result,
    ms: sinceClick(),
    pictures: glance.mock.calls.length,
  }))
  await vi.advanceTimersByTimeAsync(3000)
  return ended
}

// With pictures 50 ms apart, a dialog seen at 50 is confirmed still at 100, while an unchanged
// screen has to wait for the floor of 350. Without any picture the wait is 350 + 50 = 400.
test.each<[string, (ms: number) => Uint8Array | null, object, QuietWaitResult['status'], [number, number]]>([
  ['a dialog that opens late', (ms) => (ms < 300 ? plain : withDialog), {}, 'quiet', [350, 400]],
  ['a dialog that opens at once', (ms) => (ms < 40 ? plain : withDialog), {}, 'quiet', [100, 150]],
  ['no effect', () => plain, {}, 'quiet', [350, 400]],
  ['only a blinking caret', (ms) => (ms % 100 < 50 ? plain : withCaret), {}, 'quiet', [350, 400]],
  ['a film', (ms) => new Uint8Array(PIXELS).fill(ms % 250), {}, 'moving', [1200, 1250]],
  ['a dialog that the system has reported', () => withDialog, { takeoverMs: 0 }, 'quiet', [50, 50]],
  ['a pointer that the user moves', withPointer, { pointer: pointerAt }, 'quiet', [350, 400]],
  [
    'a control that changes below the pointer',
    changing,
    { pointer: () => pointerAt(0) },
    'moving',
    [1200, 1250],
  ],
  ['no permission for pictures', () => null, {}, 'unavailable', [400, 400]],
])('waits after a click with %s', async (_, screen, options, status, [least, most]) => {
  const result = await settleAfterClick(screen, options)
  expect(result.status).toBe(status)
  expect(result.ms).toBeGreaterThanOrEqual(least)
  expect(result.ms).toBeLessThanOrEqual(most)
})

test('takes one picture when a second would come after the longest wait', async () => {
  // The first picture ends at 220 and the pause at 270, which is past 250, so no second one is
  // started.
  const slow = { pictureMs: 220, maxMs: 250 }
  expect(await settleAfterClick(() => plain, slow)).toMatchObject({ ms: 270, pictures: 1 })
})

test('takes no picture where a helper watches the screen', async () => {
  expect(await settleAfterClick(() => plain, { status: 'quiet' })).toMatchObject({ ms: 0, pictures: 0 })
})
