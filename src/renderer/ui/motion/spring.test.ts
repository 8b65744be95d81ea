/*
 * Checks the closed-form spring: that frame length does not change its path, when it snaps onto
 * its target, and that all three damping branches solve the same differential equation.
 */
import { expect, it } from 'vitest'
import { bouncing, type SpringState, springAfter, stepSpring } from './spring.ts'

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
    // Only early frames are compared, while both springs still move. Snapping onto the target
    // departs from the exact solution, and the short frames get more chances to do it.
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
  // The tolerance is 0.0005 times the target's size, but at least 0.0005. So 300 allows 0.15,
  // while 0.2 still allows 0.0005.
  expect([near(0.1, 300), near(0.2, 300), near(0.0004, 0.2), near(0.0006, 0.2)]).toEqual([
    false,
    true,
    false,
    true,
  ])
})

// 0.9999995 is close enough to 1 for the critical branch; 1.000002 just reaches the overdamped
// one, where the two roots nearly coincide.
it.each([0, 0.5, 0.9999995, 1, 1.000002, 3])(
  'solves the equation of a damped spring with a zeta of %f',
  (zeta) => {
    const tune = { omega: 2, zeta }
    const at = (t: number) => springAfter(t, 10, -3, tune)
    expect(at(0).x).toBeCloseTo(10, 9)
    expect(at(0).v).toBeCloseTo(-3, 4)

    const step = 1e-4
    const [before, now, after] = [at(0.7 - step), at(0.7), at(0.7 + step)]
    expect((after.x - before.x) / (2 * step)).toBeCloseTo(now.v, 4)
    const acceleration = (after.v - before.v) / (2 * step)
    // The equation is x'' = -omega² * x - 2 * zeta * omega * v, here with an omega of 2.
    expect(acceleration).toBeCloseTo(-4 * now.x - 4 * zeta * now.v, 3)
  },
)
