/*
 * Drives the advisor note through the whole island in a browser: its ask, its dismissal and its
 * return. The tests share session storage and the clock, so both are put back between them.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { button, showIsland } from '../show-island.testing.tsx'

const ctoNote = {
  kind: 'decision',
  badge: 'Worth deciding',
  insight: 'One database is enough for now.',
  tryAsk: 'Compare one database with two',
  tryLabel: 'Compare both',
} as const
const ANSWER = 'Use Postgres, and keep `orders` in a table of its own.'
const advice = () => page.getByRole('complementary', { name: ctoNote.badge })

beforeEach(() => {
  sessionStorage.clear()
  // Vitest runs the function returned here after the test, which gives `Date.now` back its real
  // clock.
  return () => vi.restoreAllMocks()
})

it('runs the ask of an advisor note', async () => {
  const main = await showIsland({ answer: ANSWER, ctoNote })
  await button('Compare both').click()
  expect(main.asks()).toEqual([ctoNote.tryAsk])
})

it('shows no other note for 15 minutes after one was dismissed', async () => {
  const main = await showIsland({ answer: ANSWER, ctoNote })
  await button('Dismiss note').click()
  await expect.element(advice()).not.toBeInTheDocument()
  main.update({ answer: `${ANSWER} Add an index.`, ctoNote })
  // Waiting for the new answer comes first; without it, the next check could pass on the screen
  // from before the update.
  await expect.element(page.getByText(/Add an index/)).toBeVisible()
  await expect.element(advice()).not.toBeInTheDocument()

  const later = Date.now() + 15 * 60_000
  vi.spyOn(Date, 'now').mockReturnValue(later)
  main.update({ answer: `${ANSWER} Add two.`, ctoNote })
  await expect.element(advice()).toBeVisible()
})
