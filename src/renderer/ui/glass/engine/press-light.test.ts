/*
 * Checks the light of presses by stepping it through simulated frames of 1/60 second and reading
 * the glow it gives, without drawing anything.
 */
import { expect, it } from 'vitest'
import type { LensModel } from './lens.ts'
import { createPressLight, type Press } from './press-light.ts'

const body = { x: 100, y: 20, hx: 80, hy: 20, radius: 20 }
/**
 * Four times as wide as high, which is past the ratio of 2.4 where a button counts as wide.
 */
const WIDE = { width: 160, height: 40 }

/** The light of presses in a row, some time after the last one. */
function lightAfter(seconds: number, presses: Press[], lens: Partial<LensModel> = {}) {
  const light = createPressLight()
  const frames = (time: number) => {
    for (let at = 0; at < time; at += 1 / 60) light.step(1 / 60, false)
  }
  for (const press of presses) {
    // The pause lets an earlier press brighten before the next one adds to it.
    frames(0.1)
    light.start({ x: 10, y: 0 }, { size: WIDE, ...press })
  }
  frames(seconds)
  // The cast is enough because `glow` reads only `body`, `glow` and `carry` of a lens.
  return light.glow({ body, ...lens } as LensModel)
}

const amount = (seconds: number, ...presses: Press[]) => lightAfter(seconds, presses)?.amount ?? 0

it('gets brighter with each press, less for a choice, and fades sooner when it is brief', () => {
  expect(amount(0.1, {}, {})).toBeGreaterThan(amount(0.1, {}))
  expect(amount(0.1, { isChoice: true })).toBeLessThan(amount(0.1, {}))
  expect(amount(0.5, { brief: true })).toBeLessThan(amount(0.5, {}) / 2)
  expect(amount(0.5, { isHeld: true })).toBeGreaterThan(amount(0.5, {}))
})

it('stays narrower in a button that is hardly wider than high', () => {
  // 44 / 40 is 1.1, below the ratio of 2, so the small tuning applies in full.
  const small = lightAfter(0.2, [{ size: { width: 44, height: 40 } }])!
  expect(small.radius).toBeLessThan(lightAfter(0.2, [{}])!.radius)
})

it('lights the surroundings on request, and moves with glass that carries it', () => {
  expect(lightAfter(0.1, [{}])!.halo).toBe(0)
  expect(lightAfter(0.1, [{ halo: true }])!.halo).toBeGreaterThan(0)
  const carried = lightAfter(0.1, [{}], { carry: (glow) => ({ ...glow, x: glow.x / 2 }) })!
  // The body's middle at 100 plus the press at 10 gives 110, which `carry` halves.
  expect(carried.x).toBe(55)
})
