/*
 * Tests the stroke geometry and the gate that builds on it. Small boxes with known coordinates pin
 * down what counts as a loop and when a loop hits its target. The last test drives one gate
 * through a miss and a hit and checks the order of its events.
 */
import { expect, it } from 'vitest'
import type { Point } from '../../../../../shared/desktop/frame.ts'
import { createExplainGate } from './explain-gate.ts'
import { isLoopStroke, loopAround, loopSurrounds, pathLength, pushInk } from './stroke.ts'

/**
 * The fifth point repeats the first, so the box is closed.
 */
const boxAt = (x: number, y: number, w: number, h: number): Point[] => [
  { x, y },
  { x: x + w, y },
  { x: x + w, y: y + h },
  { x, y: y + h },
  { x, y },
]
/**
 * Spans x 100 to 200 and y 100 to 140, so its middle is at 150, 120.
 */
const TARGET = { x: 100, y: 100, w: 100, h: 40 }

it.each([
  { name: 'a box of 24 by 24', stroke: boxAt(0, 0, 24, 24), isLoop: true },
  { name: 'a flat scribble', stroke: boxAt(0, 0, 200, 23), isLoop: false },
  { name: 'a short corner', stroke: boxAt(0, 0, 24, 24).slice(0, 3), isLoop: false },
  { name: 'a tap', stroke: [{ x: 5, y: 5 }], isLoop: false },
])('takes $name as a loop: $isLoop', ({ stroke, isLoop }) => {
  expect(isLoopStroke(stroke)).toBe(isLoop)
})

// The left half ends at x 150. A box from 80 that is 70 wide just reaches it and hits, while one
// 60 wide ends at 140, covers 40% and misses. The box over the top ends at y 105, short of the
// middle, and still hits.
it.each([
  { name: 'around the target', stroke: boxAt(90, 90, 130, 60), hits: true },
  { name: 'inside it, over its middle', stroke: boxAt(140, 110, 24, 20), hits: true },
  { name: 'over exactly its left half', stroke: boxAt(80, 90, 70, 60), hits: true },
  { name: 'over 40% at its left', stroke: boxAt(80, 90, 60, 60), hits: false },
  { name: 'over the top of its middle', stroke: boxAt(140, 70, 24, 35), hits: true },
  { name: 'beside it', stroke: boxAt(240, 90, 60, 60), hits: false },
])('a loop $name hits the target: $hits', ({ stroke, hits }) => {
  expect(loopSurrounds(stroke, TARGET)).toBe(hits)
})

it('keeps the newest 256 points, and none where the pointer rests', () => {
  let stroke: readonly Point[] = []
  // Adds x 0 to 256, which is 257 points, so the oldest one has to go.
  for (let x = 0; x < 257; x += 1) stroke = pushInk(stroke, { x, y: 0 })
  expect([stroke.length, stroke[0]]).toEqual([256, { x: 1, y: 0 }])
  // A move of 0.4 from the last point adds nothing, and `toBe` asks for the very same array, not
  // an equal copy.
  expect(pushInk(stroke, { x: 256.4, y: 0 })).toBe(stroke)
})

it('draws a loop that surrounds its target and passes its own start', () => {
  const loop = loopAround(TARGET)
  expect(loopSurrounds(loop, TARGET)).toBe(true)
  // The whole loop must be longer than its first 61 points, so it has to go on after them.
  expect(pathLength(loop)).toBeGreaterThan(pathLength(loopAround(TARGET).slice(0, 61)))
})

it('asks for another loop after a miss, and then explains once', () => {
  const events: string[] = []
  const gate = createExplainGate({
    explain: (reason) => events.push(reason),
    nudge: () => events.push('nudge'),
    target: () => TARGET,
  })
  const hit = boxAt(90, 90, 130, 60)
  // No hold has started yet, so the gate ignores this stroke although it would hit.
  gate.released(hit)
  expect(events).toEqual([])

  gate.holdStarted()
  gate.released(boxAt(400, 400, 60, 60))
  // The miss ended the hold, so a hit counts only after another `holdStarted`.
  gate.released(hit)
  expect(events).toEqual(['nudge'])

  gate.holdStarted()
  gate.released(hit)
  // The gate has already started, so neither of these two reasons adds an event.
  gate.spoken()
  gate.keysUnavailable()
  expect(events).toEqual(['nudge', 'user-loop'])
})
