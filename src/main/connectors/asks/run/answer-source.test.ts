/*
 * Covers the source shown with an answer and the wording of the goal given to the model. The first
 * test feeds in too many calls, repeated addresses, an unusable link and a title that can't be
 * spoken, and the second checks line breaks, quotes and time.
 */
import { expect, it } from 'vitest'
import type { ConnectorReceipt } from '../../ledger/receipt.ts'
import { answerSource } from './answer-source.ts'
import { connectorGoal } from './connector-goal.ts'

const receipt = (changes: Partial<ConnectorReceipt> = {}): ConnectorReceipt => ({
  tool: 'tracker_list',
  service: 'tracker',
  kind: 'read',
  ok: true,
  ms: 3,
  ...changes,
})

it('names the tools and links behind an answer', () => {
  const url = (at: number) => `https://tracker.org/${at}`
  // Nine items share seven addresses, so issues 7 and 8 repeat the links of 0 and 1.
  const items = Array.from({ length: 9 }, (_, at) => ({ title: `**Issue ${at}**`, url: url(at % 7) }))
  const table = { title: '', columns: [], rows: [], more: 0, url: 'javascript:alert(1)' }
  const source = answerSource({ icon: 'mcp' }, 'Tracker', Array(20).fill(receipt()), {
    service: 'Tracker',
    kind: 'found',
    more: 0,
    table,
    items: [{ title: '🎉', url: url(9) }, ...items],
  })
  expect(source?.tools).toHaveLength(12)
  // The table's script address is dropped, and the emoji title falls back to the service's name.
  // That link and five issues fill the limit of six.
  expect(source?.links.map(({ title }) => title)).toEqual([
    'Tracker',
    ...[0, 1, 2, 3, 4].map((at) => `Issue ${at}`),
  ])
  // A blocked call was not made, so there is no source to name.
  const blocked = receipt({ ok: false, blocked: 'already_landed' })
  expect(answerSource({ icon: 'mcp' }, 'Tracker', [blocked])).toBeUndefined()
})

it('puts the ask on the first line of the goal, and names the project in one line', () => {
  // Months count from zero, so 11 is December.
  const goal = connectorGoal(
    { ask: 'Move my\n dates', project: 'Shop"\none"' },
    'Tracker',
    new Date(2026, 11, 21, 9, 5),
  )
  expect(goal.split('\n')[0]).toBe('The user asked Jarn, their voice assistant: "Move my dates"')
  expect(goal).toContain('the user\'s own project "Shop one". Query')
  expect(goal).toContain('Today is Mon Dec 21 2026 (local time 09:05).')
})
