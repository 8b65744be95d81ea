/*
 * Checks what a step record says the user approved, and which effect a text relayed to a session
 * counts as.
 */
import { expect, test } from 'vitest'
import { interpretationOf, loopStep } from '../../../../shared/loop/plan/builders.testing.ts'
import type { PlanConstraints } from '../../../../shared/loop/plan/interpretation.ts'
import type { Provenance } from '../../../../shared/loop/plan/vocabulary.ts'
import { relayEffect } from './relay-effect.ts'
import { stepRecord } from './step-record.ts'

const destinationFrom = (from: Provenance) =>
  ({ kind: 'person', id: 'ann@a.test', display: 'Ann', from }) as const

// An order to send approves it when the destination comes from the user; a destination that was
// read, a stop_before or a missing order leaves approved empty.
test.each<[PlanConstraints, Provenance, object]>([
  [{ ordered: 'send' }, 'user', { approved: [{ effect: 'send' }] }],
  [{ ordered: 'send' }, 'read', { approved: [] }],
  [{ ordered: 'send', stop_before: 'send' }, 'user', { stop_before: 'send', approved: [] }],
  [{}, 'user', { approved: [] }],
])('with %j and a destination from %s the user said %j', (constraints, from, said) => {
  const interpretation = interpretationOf({ constraints, destination: destinationFrom(from) })
  const record = stepRecord(loopStep('service', { effect: 'send' }), interpretation)
  expect(record.user_said).toEqual(said)
  expect(record.destination?.from).toBe(from)
})

// Money keeps its effect even in an agent session, and a shell session keeps publish even for the
// user's own words.
test.each([
  ['publish', 'codex', 'user', 'change'],
  ['publish', 'codex', 'read', 'publish'],
  ['publish', 'shell', 'user', 'publish'],
  ['send', 'claude-code', 'user', 'change'],
  ['send', 'claude-code', 'read', 'send'],
  ['money', 'codex', 'user', 'money'],
] as const)('a %s relayed to a %s session from %s counts as %s', (effect, kind, from, real) => {
  const step = loopStep('session', { action: 'send', target: 's1', effect, content_ref: 'c' })
  // The same origin fills content and destination because relayEffect judges a send by the
  // destination and a publish by the content.
  const interpretation = interpretationOf({
    content: [{ id: 'c', text: 'x', from }],
    destination: destinationFrom(from),
  })
  expect(relayEffect(step, [{ id: 's1', kind, app: 'Terminal', state: 'idle' }], interpretation)).toBe(real)
})
