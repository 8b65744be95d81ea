/*
 * Tables of short texts fix how a skill file is told from a description, and how its name and
 * description are read. Each `false` row lacks just one thing that a file needs: length, a title
 * or structure.
 */
import { expect, it } from 'vitest'
import { looksLikeSkillFile, parseSkillMd } from './skill-file.ts'

/**
 * Three repeats make 261 characters, above the 200 that a file needs; two would stop at 174.
 */
const BODY = 'Bill each client once a month, in their own currency, and never on a Friday afternoon. '.repeat(
  3,
)

it.each([
  ['a titled text with a list', `# Invoices\n\n${BODY}\n\n- Round up`, true],
  [
    'front matter before the title',
    `---\r\nname: a\r\n---\r\n\r\n# Invoices\r\n${BODY}\r\n2) Round up`,
    true,
  ],
  ['a short text', '# Invoices\n\n- Round up', false],
  ['no title', `${BODY}\n\n## Steps\n\n- Round up`, false],
  ['a title and sentences only', `# Invoices\n\n${BODY}`, false],
])('tells from %s whether it is a skill file', (_case, text, isFile) => {
  expect(looksLikeSkillFile(text)).toBe(isFile)
})

// A lone "#" yields neither name nor paragraph, so "notes" stands in for both. The last row passes
// both limits: 130 letters are cut to 120, and 310 to 300.
it.each([
  [
    '---\nname: x\n---\n## My invoices\n\nOnce a month — on a Monday\nat noon\n\nMore',
    'My invoices',
    'Once a month, on a Monday at noon',
  ],
  ['Only a paragraph', 'notes', 'Only a paragraph'],
  ['#', 'notes', 'notes'],
  [`# ${'n'.repeat(130)}\n${'d'.repeat(310)}`, 'n'.repeat(120), 'd'.repeat(300)],
])('reads the name and the description of %j', (text, name, description) => {
  expect(parseSkillMd(text, 'notes')).toEqual({ name, description })
})
