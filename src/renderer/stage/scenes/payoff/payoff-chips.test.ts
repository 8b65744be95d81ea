/*
 * Checks which tasks are offered, and in what order, for combinations of use case, open things and
 * screen access. The rows cover duplicate and empty ids, more open things than fit, and an unknown
 * use case.
 */
import { expect, it } from 'vitest'
import { buildPayoffChips } from './payoff-chips.ts'

const open = (...ids: string[]) => ids.map((id) => ({ id, label: id, ask: id }))

it.each([
  { useCase: null, ids: [], chips: 'research_brief build_site best_price tidy_downloads' },
  { useCase: null, ids: ['a'], chips: 'a research_brief build_site best_price tidy_downloads' },
  { useCase: null, ids: ['a', 'b', 'c', 'd'], chips: 'a b c tidy_downloads' },
  { useCase: 'work', ids: ['a', 'a', '', 'b'], chips: 'a b sheet_fix tidy_downloads' },
  { useCase: 'building', ids: [], chips: 'build_site competitor_table find_leads research_brief' },
  { useCase: 'everyday', ids: ['a'], chips: 'a best_price explain_screen tidy_downloads' },
  { useCase: 'everyday', ids: ['a'], blind: true, chips: 'best_price research_brief tidy_downloads' },
])('offers $chips for the use case $useCase and the open things $ids', ({ useCase, ids, blind, chips }) => {
  // `blind` is absent in most rows, which means that the screen can be read.
  expect(buildPayoffChips(open(...ids), useCase, !blind).map(({ chip }) => chip.id)).toEqual(chips.split(' '))
})
