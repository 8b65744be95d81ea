import { expect, it } from 'vitest'
import { bouncing, rubberBand, type SpringState, stepSpring } from './spring.ts'

it.each([
  { zeta: 1, passes: false },
  { zeta: 0.5, passes: true },
])('moves the same way in long and short frames with a damping of $zeta', ({ zeta, passes }) => {
  const tune = { omega: 20, zeta }
  const long: SpringState = { x: 0, v: 0 }
  const short = { ...long }
  let highest = 0
  for (let frame = 0; frame < 30; frame += 1) {
    stepSpring(long, 1, tune, 1 / 30)
    stepSpring(short, 1, tune, 1 / 60)
    stepSpring(short, 1, tune, 1 / 60)
    if (frame < 8) expect(short.x).toBeCloseTo(long.x, 9)
    highest = Math.max(highest, long.x)
  }
  expect(highest > 1).toBe(passes)
  expect([long, short]).toEqual([
    { x: 1, v: 0 },
    { x: 1, v: 0 },
  ])
})

it('settles within a distance that grows with the target', () => {
  const near = (distance: number, target: number) =>
    stepSpring({ x: target - distance, v: 0 }, target, bouncing(1), 0)
  expect([near(0.1, 300), near(0.2, 300), near(0.0004, 0.2), near(0.0006, 0.2)]).toEqual([
    false,
    true,
    false,
    true,
  ])
})

it('keeps a pull below its limit, and its direction', () => {
  expect(rubberBand(0, 20, 0.5)).toBe(0)
  expect(rubberBand(1e6, 20, 0.5)).toBeLessThan(20)
  expect(rubberBand(-10, 20, 0.5)).toBe(-rubberBand(10, 20, 0.5))
  expect(rubberBand(10, 20, 0.5)).toBeGreaterThan(rubberBand(5, 20, 0.5))
})
