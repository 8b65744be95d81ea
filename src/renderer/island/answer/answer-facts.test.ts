/*
 * Checks when a section's text counts as a repeat of the answer, with its heading left out of the
 * comparison.
 */
import { expect, it } from 'vitest'
import { repeatsAnswer } from './answer-facts.ts'

/**
 * The first paragraph has 55 characters and passes the minimum of 40; "free" has four and does
 * not.
 */
const ANSWER = 'The flight takes 7 hours and lands at 6 in the evening.\n\nIt is free.'

it.each([
  ['the whole answer under a heading', `## Flight\n${ANSWER}`, true],
  ['a paragraph of the answer', '## Flight\nThe flight takes 7 hours and lands at 6 in the evening.', true],
  ['a short text that also occurs in the answer', '## Price\nfree', false],
  ['another text', '## Gate\nB12', false],
])('recognises a section that repeats the answer: %s', (_, section, repeats) => {
  expect(repeatsAnswer(section, ANSWER)).toBe(repeats)
})
