/*
 * Checks which reasons axCompleteness reports for given facts, and that readCut keeps only those
 * that make a list incomplete. Unknown words are dropped, duplicates merged, and "deadline" is
 * assumed for a partial walk without a cause of its own.
 */
import { expect, test } from 'vitest'
import { AX_CONTROL_CAP, axCompleteness, type CompletenessFacts, readCut } from './completeness.ts'

test.each<[CompletenessFacts, string[], boolean]>([
  [{}, [], true],
  [{ partial: true }, ['deadline'], false],
  [{ partial: true, incomplete: ['ax-timeout', 'gremlins'] }, ['ax-timeout'], false],
  [
    { omitted: { disabled: 3, offscreen: 1, virtualized: 0 } },
    ['disabled-omitted', 'offscreen-pruned'],
    true,
  ],
  [
    { feedPartial: true, controls: AX_CONTROL_CAP, incomplete: ['deadline', 'deadline'] },
    ['deadline', 'feed-partial', 'node-cap'],
    false,
  ],
])('determines whether a list is complete: %o', (facts, reasons, complete) => {
  const verdict = axCompleteness(facts)
  expect(verdict).toEqual({ complete, reasons, omissionsReported: Boolean(facts.omitted) })
  // Omissions alone leave the list complete, so readCut must return nothing although reasons has
  // entries.
  expect(readCut(verdict)).toEqual(complete ? [] : reasons)
})

test('does not read an array as the counts of omitted rows', () => {
  expect(axCompleteness({ omitted: [4] }).omissionsReported).toBe(false)
})
