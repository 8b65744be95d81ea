/*
 * Checks `withoutClosed` with lists of one and two records, where undefined as the expected titles
 * means that no card is left.
 */
import { expect, it } from 'vitest'
import { connectorResultCard } from '../../results/result-card.ts'
import { withoutClosed } from './without-closed.ts'

it.each([
  ['leaves closed issues out of a list', ['open', 'done'], ['Issue 0']],
  ['keeps the only issue, since the ask may be whether it is still open', ['done'], ['Issue 0']],
  ['returns no card when all of several are closed', ['done', 'done'], undefined],
])('%s', (_name, states, titles) => {
  // The same records feed the card and the reply, because the statuses are read from the reply.
  const records = states.map((status, at) => ({ id: `T-${at}`, title: `Issue ${at}`, status }))
  const card = connectorResultCard(
    { structuredContent: { issues: records }, content: [] },
    'Tracker',
    'found',
  )!
  const shown = withoutClosed(card, JSON.stringify({ issues: records }))
  expect(shown?.items.map(({ title }) => title)).toEqual(titles)
})
