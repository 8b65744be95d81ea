/*
 * Pits asks that go on with earlier work against look-alikes: "finish" and "left" must mean undone
 * work, which "when does the match finish?" does not.
 */
import { expect, it } from 'vitest'
import { mayContinueWork } from './unfinished-work.ts'

it.each([
  ['do the rest', true],
  ['okay, continue with the invoices', true],
  ['finish what you started yesterday', true],
  ["what's left to do?", true],
  ['pick up where you left off', true],
  ['open the notes that I finished', false],
  ['when does the match finish?', false],
  ['what is on the left of the screen', false],
])('%j may go on with earlier work: %s', (ask, continues) => expect(mayContinueWork(ask)).toBe(continues))
