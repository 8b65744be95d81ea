/*
 * Runs the tracker on a hand-driven clock and a single pending frame, with no DOM. Each test
 * places or removes a slot, advances time in steps of 10 ms, and compares the x positions painted.
 * Flights last 100 ms here, which keeps the expected values easy to work out.
 */
import { expect, it } from 'vitest'
import type { Measurement } from './placement.ts'
import { CHARACTER_FADE_MS, CharacterTracker } from './tracker.ts'

/**
 * Spans -200 to 200, so a head 20 wide can go no further right than x = 180.
 */
const pill = { x: -200, y: 0, w: 400, h: 60, sx: 1, sy: 1 }

function tracking() {
  let measurement: Measurement | null = null
  let now = 0
  let frame: (() => void) | null = null
  /** Each painted x; null for a hide. */
  const painted: (number | null)[] = []
  const tracker = new CharacterTracker(
    {
      measure: () => measurement,
      show: (_measurement, { x }) => painted.push(x),
      hide: () => painted.push(null),
      now: () => now,
      raf(callback) {
        frame = callback
        return 1
      },
      caf() {
        frame = null
      },
    },
    100,
  )
  // With `poke` false the slot moves unannounced, and the tracker can notice it only on a frame
  // that it already asked for.
  function slotAt(x: number | null, poke = true) {
    measurement = x === null ? null : { box: { x, y: 10, size: 20 }, pill }
    if (poke) tracker.poke()
  }
  function run(ms: number) {
    for (const end = now + ms; now < end; ) {
      now += 10
      const due = frame
      // Cleared before the call, because the callback may ask for the next frame.
      frame = null
      due?.()
    }
  }
  return { painted, slotAt, run, asksForFrames: () => frame !== null }
}

it('appears on its first slot, rides along with it, and then asks for no frames', () => {
  const { painted, slotAt, run, asksForFrames } = tracking()
  slotAt(0)
  slotAt(30, false)
  run(1000)
  // The jump to 30 has no steps between: before the first flight the character sticks to its slot.
  expect(painted).toEqual([0, 30])
  expect(asksForFrames()).toBe(false)
})

it('flies to another slot and stays inside the pill', () => {
  const { painted, slotAt, run } = tracking()
  slotAt(0)
  slotAt(300)
  run(20)
  // After 20 of 100 ms the eased share is 1 - 0.8³ = 0.488, and 300 × 0.488 = 146.4.
  expect(painted.at(-1)).toBeCloseTo(146.4)
  run(1000)
  expect(Math.max(...(painted as number[]))).toBe(180)
})

it.each([
  [CHARACTER_FADE_MS - 10, 0],
  [CHARACTER_FADE_MS, 100],
])('after %i ms without a slot, reappears at %i', (hiddenMs, x) => {
  // At 150 ms the old place is still remembered, so a flight starts there and paints 0 first. At
  // 160 ms it is forgotten, and the character appears at 100 directly.
  const { painted, slotAt, run } = tracking()
  slotAt(0)
  slotAt(null)
  run(hiddenMs)
  slotAt(100)
  run(200)
  expect([...painted.slice(0, 3), painted.at(-1)]).toEqual([0, null, x, 100])
})
