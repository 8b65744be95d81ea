/*
 * Checks that a cut output keeps within its limit, and that its note names the right place to read
 * on, with and without comments above the text.
 */
import { expect, it } from 'vitest'
import { cutOutput } from './cut-output.ts'

/**
 * A page with its line break takes 515 characters, so the 900 that are kept end within page 2, and
 * reading goes on from 2.
 */
const pages = [1, 2, 3].map((page) => `[page ${page} of 9]\n${'word '.repeat(100)}`).join('\n')
const lines = Array.from({ length: 200 }, (_, at) => `line ${at + 1}`).join('\n')

it.each([
  ['a PDF', pages, { unit: 'page', first: 1, next: 4 }, '{"from":2}'],
  ['a text that was read from line 100 on', lines, { unit: 'line', first: 100 }, '{"from":212}'],
] as const)('says where to read on in %s', (_name, out, part, from) => {
  const shown = cutOutput(out, 1000, part)
  expect(shown.length).toBeLessThanOrEqual(1000)
  expect(shown).toContain(from)
})

it('says where a document goes on whose first part fits', () => {
  expect(cutOutput('a\nb', 1000, { unit: 'line', first: 1, next: 3 })).toContain('"from":3')
  expect(cutOutput('a\nb', 1000, { unit: 'line', first: 1 })).toBe('a\nb')
})

it.each([
  ['short', lines, 'Ben: Louder.'],
  ['long', 'Dear Ada', 'Ben: Louder. '.repeat(200)],
])('shows %s comments before a text within the limit, and the text after them', (_name, out, comments) => {
  const shown = cutOutput(out, 1000, { unit: 'line', first: 1, comments })
  expect(shown.length).toBeLessThanOrEqual(1000)
  expect(shown).toMatch(/^\[comments, which are not part of the text\]\nBen: Louder\..*\n\[text\]\n/s)
  expect(shown).toContain(out.slice(0, 300))
})
