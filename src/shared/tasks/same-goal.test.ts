import { expect, it } from 'vitest'
import { sameBackgroundGoal } from './same-goal.ts'

it.each([
  ['Fix the login page', 'fix the login page, and its title', true],
  ['fix the slow checkout page of the shop', 'please fix the checkout page of the shop', true],
  ['fix issue 1', 'fix issue 12', false],
  ['fix issue 12 in the shop repo', 'fix issue 13 in the shop repo', false],
  ['research hotels in Rome', 'research hotels in Paris', false],
])('%j and %j ask for the same work: %s', (first, second, isSame) => {
  expect(sameBackgroundGoal(first, second)).toBe(isSame)
})
