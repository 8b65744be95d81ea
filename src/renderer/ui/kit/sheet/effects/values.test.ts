/*
 * Checks `valuesAt` with plain numbers: first where the dim begins and ends, then how progress and
 * expansion share the way.
 */
import { expect, it } from 'vitest'
import { valuesAt } from './values.ts'

// In the second row 350 lies halfway from 200 to 500. The last row has no point above the undimmed
// one, so the dim steps to 1 just past 200.
it.each([
  { snapExtents: [200, 500], undimmedIndex: -1, dims: { 0: 0, 100: 0.5, 200: 1, 500: 1 } },
  { snapExtents: [200, 500], undimmedIndex: 0, dims: { 100: 0, 200: 0, 350: 0.5, 500: 1 } },
  { snapExtents: [200], undimmedIndex: 0, dims: { 100: 0, 200: 0, 201: 1 } },
])('dims on the way to the first snap point above $undimmedIndex of $snapExtents', ({ dims, ...layout }) => {
  for (const [extent, dim] of Object.entries(dims)) expect(valuesAt(Number(extent), layout).dim).toBe(dim)
})

// Extents outside the snap points, such as -20 and 520, are clamped.
it('comes in up to the smallest snap point, and expands from there', () => {
  const at = (extent: number) => valuesAt(extent, { snapExtents: [200, 500], undimmedIndex: -1 })
  expect(at(-20)).toMatchObject({ progress: 0, expand: 0 })
  expect(at(100)).toMatchObject({ progress: 0.5, expand: 0 })
  expect(at(350)).toMatchObject({ progress: 1, expand: 0.5 })
  expect(at(520)).toMatchObject({ progress: 1, expand: 1 })
})
