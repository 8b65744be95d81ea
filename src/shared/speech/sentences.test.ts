/*
 * Pins where three splitters end a sentence, above all around abbreviations, ordinals and list
 * numbers. Each table pairs a text with the exact pieces expected, without the blanks between
 * them.
 */
import { expect, test } from 'vitest'
import { sentencesOf, splitSentences, splitSpokenSentences } from './sentences.ts'

// "1." stays with its item after "Do this:", but "Step 2." stands alone. "etc." ends a sentence
// before "That" and not before "are".
test.each([
  ['Do this: 1. Open it. 2. Save it.', ['Do this: 1. Open it.', '2. Save it.']],
  ['Step 2. Open it.', ['Step 2.', 'Open it.']],
  ['Ask Dr. J. Smith, e.g. Now. then go', ['Ask Dr. J. Smith, e.g. Now.', 'then go']],
  ['Er kommt um 8, d. h. in ca. 2 Stunden.', ['Er kommt um 8, d. h. in ca. 2 Stunden.']],
  ['Pens, etc. are here. Ink, etc. That is all.', ['Pens, etc. are here.', 'Ink, etc.', 'That is all.']],
  [
    'Der Termin ist am 3. März, z. B. um ca. 10 Uhr im 2. Stock. Bis dann.',
    ['Der Termin ist am 3. März, z. B. um ca. 10 Uhr im 2. Stock.', 'Bis dann.'],
  ],
  [' \n', []],
])('splitSpokenSentences(%j)', (text, sentences) => {
  expect(splitSpokenSentences(text)).toEqual(sentences)
})

// Unlike splitSpokenSentences above, which breaks before "then go", this one keeps a lower-case
// continuation in the same piece.
test('splitSentences splits only before a capital, a digit or a price', () => {
  expect(splitSentences('It failed. then it passed. $5 is due!\n"Why?"')).toEqual([
    'It failed. then it passed.',
    '$5 is due!',
    '"Why?"',
  ])
})

// The points of "p.m." and "Jan." do not split, while the one after the day number does, because
// "Gate" follows.
test.each([
  ['Say e.g. "hi." Ask Dr. Lee', ['Say e.g. "hi."', 'Ask Dr. Lee']],
  ['It leaves at 5 p.m. on Jan. 5. Gate 3', ['It leaves at 5 p.m. on Jan. 5.', 'Gate 3']],
])('sentencesOf(%j)', (text, sentences) => {
  expect(sentencesOf(text)).toEqual(sentences)
})
