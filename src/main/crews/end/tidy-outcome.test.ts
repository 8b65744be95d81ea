/*
 * Checks how an answer is tidied, by its exact result, and where an answer that is too long gets
 * cut.
 */
import { expect, it } from 'vitest'
import { CREW_OUTCOME_MAX, tidyCrewOutcome } from './tidy-outcome.ts'

// Sentences count as equal when only case and marks differ, in other scripts too. Dots inside file
// names, versions and "e.g." must not split a sentence.
it.each([
  ['- Larch fits best. It draws in 8 ms.\n\n* larch fits best!', 'Larch fits best. It draws in 8 ms.'],
  ['Run app.ts with v1.2.3, e.g. by npm start. Done.', 'Run app.ts with v1.2.3, e.g. by npm start. Done.'],
  ['Прототип готов.\nПрототип готов.\n試作品が動きます。', 'Прототип готов.\n試作品が動きます。'],
  ['...\n-\nYes.', 'Yes.'],
])('tidies %j', (text, tidy) => expect(tidyCrewOutcome(text)).toBe(tidy))

it('cuts after a line, else after a sentence, else in one', () => {
  // `long('.')` has four characters fewer than the limit, so it fits alone but not together with
  // "First." and a separator.
  const long = (end: string) => 'x'.repeat(CREW_OUTCOME_MAX - 5) + end
  expect(tidyCrewOutcome(`First.\n${long('.')}\nLast.`)).toBe('First.')
  expect(tidyCrewOutcome(`First. ${long('.')}`)).toBe('First.')
  const cut = tidyCrewOutcome(`${long('y'.repeat(20))}.`)
  expect([cut.length, cut.endsWith('...')]).toEqual([CREW_OUTCOME_MAX, true])
})
