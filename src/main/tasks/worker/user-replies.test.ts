/*
 * Checks which sets of replies allow a waiting command, above all where a yes comes with a
 * condition, a delay or a change of mind.
 */
import { expect, it } from 'vitest'
import { allowsCommand } from './user-replies.ts'

const awaiting = { key: 'k', command: 'npm publish', reason: 'publishes a package' }

// "Yes, and then run the tests" grants nothing alone, yet doesn't cancel a separate plain "Yes".
it.each([
  [['yes', 'and run the tests'], true],
  [['yes', 'wait'], false],
  [['yes', 'wait, not yet'], false],
  [['yes', 'no, hold on'], false],
  [['okay then'], true],
  [['Yes, publish it'], true],
  [['Yes, and then run the tests'], false],
  [['Yes', 'yes, and then run the tests'], true],
  [['yes, publish it tomorrow'], false],
  [['yes, send it'], false],
  [['yes', 'I changed my mind'], false],
])('the replies %j allow the command: %s', (replies, allowed) => {
  expect(allowsCommand(replies, awaiting)).toBe(allowed)
})
