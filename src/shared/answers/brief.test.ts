/*
 * Checks that decideBrief accepts a short answer with a math visual and rejects one that the flag,
 * the sentence count, a second section, a table or a code fence rules out.
 */
import { expect, test } from 'vitest'
import { decideBrief } from './brief.ts'

test.each<[string, Parameters<typeof decideBrief>, boolean]>([
  [
    'a short sentence with a math visual',
    [undefined, 'It is 4.', [{ visual: { kind: 'math', expr: '2+2' } }]],
    true,
  ],
  ['the flag false', [false, 'It is 4.'], false],
  ['three sentences', [undefined, 'One. Two.', [{ text: 'Three.' }]], false],
  ['two sections', [undefined, '', [{ text: 'a' }, { text: 'b' }]], false],
  ['a table', [undefined, 'Here.', [{ visual: { kind: 'table' } }]], false],
  ['a code fence', [undefined, '```ls```'], false],
])('decides an answer with %s', (_, answer, brief) => {
  expect(decideBrief(...answer)).toBe(brief)
})
