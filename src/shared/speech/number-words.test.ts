/*
 * Checks that number words convert back to their value and that runs forming no single number give
 * null.
 */
import { expect, test } from 'vitest'
import { integerWords, valueOfNumberWords } from './number-words.ts'

test.each([0, 7, 19, 40, 99, 105, 1200, 2024, 100_000, 310_015, 1_000_001, 999_999_999])(
  'reads back %i from its words',
  (n) => {
    expect(valueOfNumberWords(integerWords(n).split(' '))).toBe(n)
  },
)

// In "one thousand twelve hundred", 12 × 100 is not below the earlier scale of 1000, so the run is
// refused.
test.each([
  'nineteen eighty four',
  'twenty twenty',
  'twenty twelve',
  'one two',
  'five zero',
  'two hundred three hundred',
  'one thousand two thousand',
  'one thousand twelve hundred',
  'thousand million',
])('refuses the malformed run %j', (words) => {
  expect(valueOfNumberWords(words.split(' '))).toBeNull()
})
