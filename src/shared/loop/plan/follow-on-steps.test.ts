import { expect, it } from 'vitest'
import { thenStep } from './follow-on-steps.ts'
import type { LoopStep } from './loop-plan.ts'

const url = 'http://localhost:3000'

it.each<[string, LoopStep['tool'], Parameters<typeof thenStep>[3], object | null]>([
  [
    'open_link',
    'service',
    { ok: true, out: 'See https://a.example/x.' },
    { tool: 'open', target: 'https://a.example/x', effect: 'change' },
  ],
  ['open_link', 'session', { ok: true, data: { url, serving: true } }, { target: url, input: { new: true } }],
  ['open_link', 'session', { ok: true, out: url, data: { url } }, null],
  ['read', 'open', { ok: true }, { tool: 'look', target: 'front', channel: 'local' }],
  ['read', 'open', { ok: false }, null],
  ['read', 'session', { ok: true, data: { id: 's2' } }, { action: 'read', target: 's2', channel: 'script' }],
  ['read', 'session', { ok: true }, null],
])('builds %s after %s with the receipt %j', (kind, tool, receipt, expected) => {
  const previous: LoopStep = {
    id: 'a',
    tool,
    effect: 'read',
    input: {},
    uses: [],
    after: [],
    wait_for: [],
    done_when: [],
  }
  expect(thenStep(kind, 'b', previous, receipt)).toEqual(expected && expect.objectContaining(expected))
})
