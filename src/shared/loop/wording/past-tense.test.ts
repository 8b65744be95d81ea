import { expect, it } from 'vitest'
import { pastOfProgress } from './past-tense.ts'

it.each([
  ['Opening Notes…', 'Opened Notes…'],
  ['Copying the list', 'Copied the list'],
  ['moving the plan', 'Moved the plan'],
  ['Choosing Friday', 'Chose Friday'],
  ['Saving the note and telling Mara', 'Saved the note and told Mara'],
  ['Adding the meeting and booking details', 'Added the meeting and booking details'],
  ['Typed the title.', undefined],
  ['Nothing to save', undefined],
  ['Ring tone set', undefined],
])('the past of "%s" is %s', (line, past) => {
  expect(pastOfProgress(line)).toBe(past)
})
