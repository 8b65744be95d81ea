/*
 * Checks when a solved spring counts as settled, and how its motion is sampled into a CSS
 * `linear()` easing.
 */
import { expect, it } from 'vitest'
import { settleTime, solveSpring, springLinearEasing } from './settle.ts'

it.each([
  { displacement: 0, velocity: 0, dampingRatio: 1, time: 0 },
  { displacement: 0.4, velocity: 0, dampingRatio: 1, time: 0 },
  { displacement: 100, velocity: 0, dampingRatio: 0, time: 10_000 },
])('settles from $displacement px in $time ms with a damping of $dampingRatio', (spring) => {
  // 0.4 px is within the tolerance of 0.5 at t = 0. Without damping the spring is too fast
  // whenever it is near its target, so the search runs to its limit.
  expect(settleTime(solveSpring(0.5, spring.dampingRatio, spring.displacement, spring.velocity))).toBe(
    spring.time,
  )
})

it('writes the motion from one extent to another as a CSS easing', () => {
  const spring = solveSpring(0.4, 0.6, 0 - 300, 0)
  const duration = settleTime(spring)
  const easing = springLinearEasing(spring, 0, 300, duration)
  const stops = easing.slice('linear('.length, -1).split(', ').map(Number)
  expect(easing).toMatch(/^linear\(0, .*, 1\)$/)
  expect(stops).toHaveLength(Math.ceil((duration * 120) / 1000) + 1)
  // A damping ratio of 0.6 overshoots by about 9%.
  expect(Math.max(...stops)).toBeGreaterThan(1.05)
  expect(stops.at(-2)).toBeCloseTo(1, 2)
  expect(springLinearEasing(spring, 300, 300, 0)).toBe('linear')
})
