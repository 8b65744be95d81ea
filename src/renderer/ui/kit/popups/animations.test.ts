/*
 * Checks the longest time that `durationOf` finds in a style, including lists, repeats and endless
 * animations.
 */
import { expect, it } from 'vitest'
import { durationOf } from './animations.ts'

// The shorter delay list repeats: 0.5s + 0.4s outlasts 0.2s + 0.4s.
it.each([
  { style: { transitionDuration: '0.2s', transitionDelay: '0.1s' }, ms: 300 },
  { style: { transitionDuration: '0.2s, 0.5s', transitionDelay: '0.4s' }, ms: 900 },
  { style: { animationDuration: '1s', animationDelay: '0s', animationIterationCount: '2' }, ms: 2000 },
  { style: { animationDuration: '1s', animationDelay: '0s', animationIterationCount: 'infinite' }, ms: 1000 },
  { style: {}, ms: 0 },
])('gives $style $ms ms', ({ style, ms }) => {
  expect(durationOf(style)).toBeCloseTo(ms)
})
