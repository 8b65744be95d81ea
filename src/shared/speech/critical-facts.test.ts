/*
 * Checks which facts count as lost, and how `preserveCritical` puts them back within its budget.
 */
import { expect, test } from 'vitest'
import { missingFacts, preserveCritical } from './critical-facts.ts'

test.each([
  [
    'The build on GitHub failed after 1,200 seconds.',
    'The build ran.',
    ['name:GitHub', 'number:1,200', 'verdict:failed'],
  ],
  ['It took 1,200 seconds.', 'It took 1200 seconds.', []],
  ['It took 12 seconds.', 'It took 120 seconds.', ['number:12']],
  ['The mail was not sent.', 'The mail was sent.', ['verdict:not sent']],
  ['No, it is probably shut.', 'It is shut.', ['verdict:no', 'uncertainty']],
  ['We have Mail, Notes, Maps and News.', 'We have Mail and 3 more.', []],
  ['Steps: 1. open it, 2. close it', 'Open it.', []],
])('missingFacts(%j, %j)', (source, spoken, missing) => {
  expect(missingFacts(source, spoken)).toEqual(missing)
})

// The first sentence has 5 words and replaces the 3 spoken ones, which counts as 5 + 3 - 3 = 5 and
// just fits. The last would need 5 + 9 - 3 = 11, so 40 stays missing.
test('preserveCritical replaces a cut sentence by its source, and stops at the budget', () => {
  const source = 'The trip takes 3 hours. It is nice. A ticket for the whole way costs 40 euros.'
  expect(preserveCritical(source, 'The trip takes', 5)).toEqual({
    line: 'The trip takes 3 hours.',
    missing: ['number:40'],
  })
})
