/*
 * Checks that lines quoting an already seeded ask are dropped, and that a cut falls at a line end
 * where possible.
 */
import { expect, it } from 'vitest'
import { clampMemoryBlock, withoutSeededTurns } from './session-digest.ts'

it.each([
  ['- asked "Open  Notes" → done\n- fact: likes tea', '- fact: likes tea'],
  ['memories:\n- earlier: Asked "open notes", done', ''],
])('withoutSeededTurns turns %j into %j', (digest, rest) => {
  expect(withoutSeededTurns(digest, [{ role: 'user', text: 'open Notes' }])).toBe(rest)
})

it('cuts a memory block between lines, or inside a first line that is too long', () => {
  // `lastIndexOf` from index 8 finds the newline at 7, so "three" goes whole.
  expect([clampMemoryBlock('one\ntwo\nthree', 9), clampMemoryBlock('one two three', 5)]).toEqual([
    'one\ntwo',
    'one t',
  ])
})
