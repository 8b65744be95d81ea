/*
 * Checks how a narration is cleaned and cut, and when a fallback replaces it.
 */
import { expect, it } from 'vitest'
import { workingStateWord } from './wording.ts'

// The last row has thirteen words: the twelfth, "l,", loses its comma before the ellipsis is
// added.
it.each([
  ['', 'One moment…'],
  ['Heard you!..', 'One moment…'],
  ['Opening **Notes** (again)', 'Opening Notes (again)'],
  ['Reading `~/my_notes_v2.txt` at https://a.com/x', 'Reading ~/my_notes_v2.txt at'],
  ['a b c d e f g h i j k l, m', 'a b c d e f g h i j k l…'],
])('shows the intent %j as %j', (intent, word) => {
  expect(workingStateWord(intent)).toBe(word)
})

it('names the kind of reply only while the intent says nothing', () => {
  expect(workingStateWord('Thinking…', 'answering')).toBe('Answering…')
  expect(workingStateWord('Reading Notes', 'answering')).toBe('Reading Notes')
})
