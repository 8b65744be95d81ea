/*
 * Checks the copy limits one step below, at and above their edges.
 */
import { expect, it } from 'vitest'
import { CopyBudget, groupSkipped } from './copy-budget.ts'

it('takes 10,000 entries, and counts none that it skips for their size', () => {
  const budget = new CopyBudget()
  for (let at = 0; at < 9999; at++) budget.countEntry()
  // One byte over the file limit is refused before it is counted, so a.txt still gets the 10,000th
  // place.
  expect(budget.takesFile('film.mov', 20_000_001)).toBe(false)
  expect(budget.takesFile('a.txt', 1)).toBe(true)
  expect(() => budget.takesFile('b.txt', 1)).toThrow('more than 10,000 files')
})

it('takes 100 MB in all, and lists what was left out by top folder, the largest first', () => {
  const budget = new CopyBudget()
  for (let at = 0; at < 5; at++)
    expect(budget.takesFile(`${at}`, at === 4 ? 19_999_999 : 20_000_000)).toBe(true)
  // The five files make 99,999,999 bytes: two more are refused, and one more fills the budget
  // exactly.
  expect(budget.takesFile('media/a.png', 2)).toBe(false)
  expect(budget.takesFile('last', 1)).toBe(true)
  budget.takesFile('media/old/b.mov', 30_000_000)
  budget.takesFile('film.mov', 40_000_000)
  expect(groupSkipped(budget.skipped)).toEqual([
    { path: 'film.mov', bytes: 40_000_000, reason: 'too-large' },
    { path: 'media/', bytes: 30_000_002, reason: 'budget' },
  ])
})
