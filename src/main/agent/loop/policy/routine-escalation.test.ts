/*
 * Checks which reason sends a routine plan to the full planner, with null for a plan that may run.
 */
import { expect, test } from 'vitest'
import { interpretationOf, loopPlan, loopStep } from '../../../../shared/loop/plan/builders.testing.ts'
import { routineEscalation } from './routine-escalation.ts'

const write = loopStep('files', { effect: 'change' })

// The last two rows hold the same two steps in opposite order: the first step that needs
// escalation names the reason.
test.each([
  [null, loopPlan([loopStep('open', { effect: 'change' }), loopStep('answer')])],
  ['ask', loopPlan([write], { ask: { question: 'Which?', options: [] } })],
  ['partial', loopPlan([loopStep('answer')], { interpretation: interpretationOf({ lacks: 'facts' }) })],
  ['effect:files', loopPlan([write, loopStep('computer')])],
  ['tool:computer', loopPlan([loopStep('computer'), write])],
])('escalates with %s', (reason, plan) => {
  expect(routineEscalation(plan)).toBe(reason)
})
