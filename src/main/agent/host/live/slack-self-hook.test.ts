/*
 * Feeds the hook a finished ask whose plan opened a Slack conversation, and checks whether a name
 * is remembered. The hook reads the window title twice with a pause between, so each case lists
 * the titles that those reads meet.
 */
import { expect, it, vi } from 'vitest'
import type { WorldFact } from '../../../world/facts/fact.ts'
import type { FinishedAsk } from '../base/deps.ts'
import { slackSelfHook } from './slack-self-hook.ts'

const facts = [
  {
    id: 'ws:T0123456',
    kind: 'workspace',
    attrs: { service: 'slack', name: 'Harbour', self_id: 'U0123456' },
  },
] as unknown as WorldFact[]

it.each([
  ['the own conversation', 'U0123456', ['Ann Lee - Harbour - Slack'], 'Ann Lee'],
  ['a conversation that changes', 'U0123456', ['general - Harbour - Slack', 'Ann Lee - Harbour - Slack'], ''],
  ["somebody else's conversation", 'U0999999', ['Ben - Harbour - Slack'], ''],
])('learns the name in Slack from %s', async (_what, member, titles, name) => {
  const remember = vi.fn(async () => {})
  // The last title stays for further reads. With two titles the reads give "general" and then "Ann
  // Lee", which differ, so nothing is remembered.
  const frontTitle = async () => (titles.length > 1 ? titles.shift() : titles[0])
  const steps = [{ tool: 'open', target: `slack://user?team=T0123456&id=${member}` }]
  const ask = { entries: [{ t: 'plan', plan: { steps } }] } as unknown as FinishedAsk
  await slackSelfHook({ facts: () => facts, frontTitle, remember }).afterAsk?.(ask)
  expect(remember.mock.calls).toEqual(name ? [['T0123456', name]] : [])
})
