/*
 * Moves a hand-set clock past the quiet gap and back within it.
 */
import { expect, test } from 'vitest'
import { GreetingCadence } from './greeting-cadence.ts'

test('greets only after a quiet gap, and changes direction only after an accepted greeting', () => {
  let now = 0
  const cadence = new GreetingCadence(() => now)
  expect(cadence.eligible()).toBe(true)
  const directions = (['activity', 'accepted', 'accepted', 'accepted'] as const).map((moment) => {
    cadence[moment]()
    now += 1000
    expect(cadence.eligible()).toBe(false)
    now += 3_600_000
    expect(cadence.eligible()).toBe(true)
    return cadence.direction()
  })
  expect(new Set(directions).size).toBe(3)
  // The directions are read at counts 0, 1, 2 and 3, and 3 wraps round to the first.
  expect(directions[3]).toBe(directions[0])
})
