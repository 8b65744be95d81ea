import fc from 'fast-check'
import { distance } from 'fastest-levenshtein'
import { expect, it } from 'vitest'
import { letterBag, maySoundAlike, NEAR_SPELL_MIN } from './letter-bag.ts'

it('never rules out two names that are spelled alike', () => {
  // Few characters, so that many pairs are close. "w" and "0" share a bit, and "v" has the sign bit.
  const name = fc.string({ unit: fc.constantFrom(...'avw0'), minLength: 4, maxLength: 15 })
  const property = fc.property(name, name, (a, b) => {
    const spelling = 1 - distance(a, b) / Math.max(a.length, b.length)
    return spelling < NEAR_SPELL_MIN || maySoundAlike(letterBag(a), letterBag(b))
  })
  fc.assert(property, { numRuns: 3000 })
})

it('rules out names with few characters in common', () => {
  expect(maySoundAlike(letterBag('Zanzibar'), letterBag('checkout'))).toBe(false)
})
