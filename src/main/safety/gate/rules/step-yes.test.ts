/*
 * Checks how far one yes to a deletion step reaches over several deletions.
 */
import { expect, it } from 'vitest'
import { stepYesCovers } from './step-yes.ts'

it.each([
  ['the first deletion', 0, 1, 'Invoice', true],
  ['another one', 1, 1, 'Invoice', false],
  ['another one that was named', 1, 1, 'Note 2', true],
  ['the last of three', 2, 3, 'Invoice', true],
  ['a fourth after three', 3, 3, 'Invoice', false],
])('covers %s: %s done, %s said, "%s"', (_, commits, count, item, covers) => {
  const step = { ask_id: 'a', step_id: 's', confirmed: true, plan_effect: 'delete' } as const
  // With `count` 3, two earlier commits leave room for another; three do not, unless the question
  // names the item.
  const approved = { ...step, approved_text: 'Delete the notes 1 and 2', count, commits }
  expect(stepYesCovers(approved, 'delete', item)).toBe(covers)
})
