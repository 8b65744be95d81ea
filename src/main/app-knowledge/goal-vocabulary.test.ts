/*
 * Checks the form of the words in the goal vocabulary.
 */
import { expect, it } from 'vitest'
import { GOAL_VOCAB } from './goal-vocabulary.ts'

// Comparing the misfits with an empty list makes a failure show the words themselves. The pattern
// needs at least one character, so it also catches the empty entry that `split` yields when the
// word list begins or ends with white space.
it('holds only single lower-case words, since no other entry could ever match', () =>
  expect([...GOAL_VOCAB].filter((word) => !/^[a-z']+$/.test(word))).toEqual([]))
