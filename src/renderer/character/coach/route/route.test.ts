import { expect, it, vi } from 'vitest'
import type { GuideEdgeReply } from '../guide-edge.ts'
import { fetchRoutePlan } from './fetch-plan.ts'
import { readRoutePlan } from './read-plan.ts'

const PLAN = { milestones: ['Open settings :: it is open :: General', 'Connect'] }
const GOOD = { success: true, ...PLAN }
const failed = (status: number, more = {}) => ({ success: false, status, ...more })

it.each([
  ['a list', GOOD],
  ['JSON inside its only milestone', { success: true, milestones: [`Plan :: ${JSON.stringify(PLAN)}`] }],
  ['JSON in a step', { success: true, step: { note: '{oops}', say: JSON.stringify(PLAN) } }],
])('reads a plan from %s', (_name, reply) => {
  expect(readRoutePlan(reply)).toMatchObject({
    milestones: [
      { goal: 'Open settings', signature: 'it is open :: General' },
      { goal: 'Connect', signature: '' },
    ],
  })
})

it.each([
  [['A', 3], 'a milestone is not a string'],
  [['A', '{"a":1}'], 'a milestone holds encoded JSON instead of a sentence'],
  [['A', 'b'.repeat(161)], 'a milestone is longer than 160 characters'],
  [Array(9).fill('A'), 'more than 8 milestones'],
  [[], 'no milestones'],
])('refuses a bad plan (%#)', (milestones, problem) => {
  expect(readRoutePlan({ success: true, milestones })).toMatchObject({ ok: false, problem })
})

it.each<[string, GuideEdgeReply[], string[], boolean]>([
  [
    'retries, falls back and repairs',
    [failed(503), failed(404), { success: true }, GOOD],
    ['plan', 'plan', 'coach', 'coach repair'],
    true,
  ],
  [
    'repairs an unreadable reply once',
    [{ success: false, reason: 'unparseable' }, { success: true }],
    ['plan', 'plan repair'],
    false,
  ],
  ['does not repair a single milestone', [{ success: true, milestones: ['A'] }], ['plan'], false],
  ['does not repair a refusal', [failed(401)], ['plan'], false],
])('%s', async (_name, replies, expected, hasPlan) => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const sent: string[] = []
  const plan = await fetchRoutePlan({
    ask: 'connect',
    stale: () => false,
    send: async ({ mode, ask }) =>
      replies[sent.push(ask.includes('YOUR LAST PLAN') ? `${mode} repair` : mode) - 1]!,
  })
  expect([sent, plan !== null]).toEqual([expected, hasPlan])
})
