import { expect, test } from 'vitest'
import { restates } from './restates.ts'

test.each([
  ['Opening Notes now.', 'opening notes', true],
  ['Now opening Notes.', 'Opening Notes now.', false],
  ['Opening Mail.', 'Opening Notes.', false],
  ['…', '…', false],
])('%j restates %j: %s', (line, earlier, expected) => {
  expect(restates(line, earlier)).toBe(expected)
})
