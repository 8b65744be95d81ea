import { expect, it } from 'vitest'
import { pastOfProgress } from './past-tense.ts'

it.each([
  ['Opening Notes…', 'Opened Notes…'],
  ['Copying the list', 'Copied the list'],
  ['moving the plan', 'Moved the plan'],
  ['Choosing Friday', 'Chose Friday'],
  ['Saving the note and telling Mara', 'Saved the note and told Mara'],
  ['Adding the meeting and booking details', 'Added the meeting and booking details'],
  ['Saving and closing both, then quitting', 'Saved and closed both, then quit'],
  ['Sending "I am cooking and telling Ada"', 'Sent "I am cooking and telling Ada"'],
  ['Overwriting the report', 'Overwrote the report'],
  ['Reading the plan', 'Read the plan'],
  ['Meeting notes saved', undefined],
  ['Typed the title.', undefined],
  ['Nothing to save', undefined],
  ['Ring tone set', undefined],
])('the past of "%s" is %s', (line, past) => {
  expect(pastOfProgress(line)).toBe(past)
})
