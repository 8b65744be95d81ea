/*
 * Checks the durations that are derived from a spring's tune, and the sampled points of the
 * easing.
 */
import { expect, it } from 'vitest'
import { springCurve, springEasing } from './spring-curve.ts'

const pointsOf = (easing: string) => easing.slice('linear('.length, -1).split(', ').map(Number)

it('lasts until a spring is at rest, and overshoots only with a bounce', () => {
  const { ms, easing } = springCurve({ bounce: 0.2, visualDuration: 0.3 })
  // The period is 0.36 s, so omega is 17.45 and zeta 0.8: ln(1000 * 1.667) / 13.96 is 0.531 s.
  expect(ms).toBe(531)
  expect(pointsOf(easing).slice(0, 4)).toEqual([0, 0.0168, 0.0606, 0.1229])
  expect(pointsOf(easing).slice(-3)).toEqual([1.0004, 1.0002, 1])
  expect(Math.max(...pointsOf(springCurve({ bounce: -1, visualDuration: 0.3 }).easing))).toBe(1)
})

it.each([
  { damping: 26, time: 0.478, overshoots: false },
  { damping: 0, time: 3, overshoots: true },
])('gives a spring with a damping of $damping $time seconds', ({ damping, time, overshoots }) => {
  const spring = springEasing({ mass: 1, stiffness: 170, damping })
  // ln(500) / 13 is 0.478. A damping of 0 is raised to a zeta of 0.05, whose 9.5 s are cut to 3.
  expect(spring.time).toBeCloseTo(time, 3)
  expect(Math.max(...pointsOf(spring.easing)) > 1).toBe(overshoots)
})
