/*
 * Checks how captions are divided into rows and shortened for the notch. Both work on sentences
 * first and on clauses after that, but rows are limited by characters and the notch by words.
 */
import { expect, it } from 'vitest'
import { captionChunks } from './caption-chunks.ts'
import { notchCaption } from './notch-caption.ts'

const rowsOf = (text: string, maxChars = 56) =>
  captionChunks(text, maxChars).map(({ words }) => words.join(' '))
/**
 * Ten times 5 characters plus 6 make 56, exactly the default limit of rowsOf.
 */
const CLAUSE_OF_56 = `${'word '.repeat(10)}worded`

// The clause without a break has 33 characters. At 14 a row that makes 3 parts, so its 7 words are
// cut after every third.
it.each([
  { name: 'joins short sentences', text: 'Hi.  I am Jarn.', rows: ['Hi. I am Jarn.'] },
  {
    name: 'breaks a long sentence at its clauses',
    text: 'Hold function and control, circle the cell with your mouse, and ask me why it is wrong.',
    rows: ['Hold function and control,', 'circle the cell with your mouse,', 'and ask me why it is wrong.'],
    maxChars: 34,
  },
  { name: 'keeps a clause of exactly the limit', text: CLAUSE_OF_56, rows: [CLAUSE_OF_56] },
  {
    name: 'cuts a clause without a break into equal parts',
    text: 'one two three four five six seven',
    rows: ['one two three', 'four five six', 'seven'],
    maxChars: 14,
  },
  { name: 'has no rows without text', text: '  ', rows: [] },
])('$name', ({ text, rows, maxChars }) => {
  expect(rowsOf(text, maxChars)).toEqual(rows)
})

it('counts the first word of each row in the whole caption', () => {
  expect(captionChunks('One two three. Four five.', 15).map(({ startIndex }) => startIndex)).toEqual([0, 3])
})

// With a limit of four words, the text without a break comes back whole although it has seven.
it.each([
  { text: 'Yes. This second sentence is too long.', short: 'Yes.' },
  { text: 'Hold the keys, then tell me what you need.', short: 'Hold the keys' },
  { text: 'no break in any of these words', short: 'no break in any of these words' },
])('shortens "$text" for the notch', ({ text, short }) => {
  expect(notchCaption(text, 4)).toBe(short)
})
