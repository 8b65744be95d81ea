/*
 * Checks the shortening of spoken name lists and the capping of long lines, including lists that
 * must stay untouched.
 */
import { expect, test } from 'vitest'
import { capSpokenLine, shortenSpokenList } from './spoken-line.ts'

// Six names keep three and count the rest. Prices, lowercase items and lists of four names stay
// unchanged.
test.each([
  ['Six apps, Mail, Notes, Maps, Music, Books and News.', 'Six apps, Mail, Notes, Maps and 3 more.'],
  ['Many, like Mail, Notes, Maps, Music, Books, and others', 'Many, like Mail, Notes, Maps and more.'],
  ['Prices, 1$, 2$, 3$, 4$ and 5$.', undefined],
  ['We need, eggs, milk, tea, jam and rice.', undefined],
  ['Four apps, Mail, Notes, Maps and News.', undefined],
])('shortenSpokenList(%j) is %j, or unchanged', (sentence, short) => {
  expect(shortenSpokenList(sentence)).toBe(short ?? sentence)
})

// The second result exceeds 24 characters because the closing question and the short sentence
// before it are not counted.
test.each([
  ['It is done. The rest is far too long to say.', 'It is done.'],
  [
    'The report is ready, with much more. It has charts. Open it?',
    'The report is ready. It has charts. Open it?',
  ],
  ['Do you want me to open the long report?', 'Do you want me to open.'],
])('capSpokenLine(%j, 24) is %j', (text, line) => {
  expect(capSpokenLine(text, 24)).toBe(line)
})
