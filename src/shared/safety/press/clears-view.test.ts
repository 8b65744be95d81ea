/*
 * Pins down which labels count as clearing a view and nothing else, setting accepted wordings
 * against near misses that name data, a spam rule, a second action or the searches of a team.
 */
import { expect, test } from 'vitest'
import { clearsViewOnly } from './clears-view.ts'

test.each([
  ['Clear filters', true],
  ['Clear  all the filters', true],
  ['Reset sort order', true],
  ['Remove filter: Status', true],
  ['Remove filter (deletes nothing)', true],
  ['Remove status filter', true],
  ['Clear all data', false],
  ['Clear all search', false],
  ['Remove spam filter', false],
  ['Clear search & delete history', false],
  ['Remove filters - delete account', false],
  ['Clear filters: Sales & Tax', false],
  ['Clear searches of the team', false],
])('decides whether only a view is cleared: %s', (label, expected) => {
  expect(clearsViewOnly(label)).toBe(expected)
})
