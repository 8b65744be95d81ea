/*
 * Checks that the haze's layers combine to the requested blur and start ever farther inside.
 */
import { expect, it } from 'vitest'
import { hazeLayers } from './haze.ts'

it('adds its layers up to the whole blur, the strongest one farthest inside', () => {
  const layers = hazeLayers(12, { left: 8, right: 0 })
  const blurs = layers.map(({ blur }) => Number.parseFloat(blur.slice('blur('.length)))
  // Successive blurs add as squares: 2.19, 4.38, 6.57 and 8.76 give about 12.
  expect(Math.hypot(...blurs)).toBeCloseTo(12, 1)
  expect(blurs).toEqual(blurs.toSorted((a, b) => a - b))
  const starts = layers.map(({ mask }) => Number(/transparent (\S+)px/.exec(mask)![1]))
  expect(starts[0]).toBe(-8)
  expect(starts).toEqual(starts.toSorted((a, b) => a - b))
})
