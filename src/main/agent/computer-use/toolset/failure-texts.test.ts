/*
 * Feeds sample executor errors to `execFailureText` and checks which wording comes back: a warning
 * to look first, the general failure, or the error itself.
 */
import { expect, test } from 'vitest'
import { execFailureText } from './failure-texts.ts'

test.each([
  ['maybe-acted', /may have happened.*look before/],
  ['ax pressat timed out', /may have happened/],
  ['maybe-acted: the page did not answer', /^maybe-acted: the page/],
  ['not-pressable', /^The action failed/],
  ['secure-field: it holds a password', /^secure-field: it holds/],
])('tells the model after "%s"', (error, text) => {
  expect(execFailureText({ error })).toMatch(text)
})
