/*
 * Checks the list of displays that is used when the helper's own list fails, above all which
 * display counts as primary.
 */
import { expect, test } from 'vitest'
import { laptop } from '../../surfaces/desktop.testing.ts'
import { createCurrentDisplays } from './current-displays.ts'

/**
 * Moves a copy of the laptop right by 1440 for each id: id 2 starts at 2880, so only the laptop
 * stays at the origin.
 */
const beside = (id: number) => ({ ...laptop, id, bounds: { ...laptop.bounds, x: 1440 * id } })
const gone = () => {
  throw new Error('No displays')
}

test.each([
  ['the primary one is known', { primaryDisplay: () => beside(2) }, { 1: false, 2: true }],
  ['the one at the origin is the primary one', { primaryDisplay: gone }, { 1: true, 2: false }],
  ['the system knows none either', { primaryDisplay: gone, displays: gone }, {}],
])('displays that can’t be listed are taken from the system: %s', async (_case, screen, primary) => {
  // The helper's list fails in each case, and display 99 plays the desk display that must be
  // filtered out.
  const currentDisplayIdentities = createCurrentDisplays(
    { displays: () => [beside(2), laptop, beside(99)], ...screen },
    {
      listDisplays: async () => gone(),
      withoutDeskDisplays: (displays) => displays.filter(({ id }) => id !== 99),
    },
  )
  const displays = await currentDisplayIdentities()
  expect(Object.fromEntries(displays.map((display) => [display.id, display.primary]))).toEqual(primary)
})
