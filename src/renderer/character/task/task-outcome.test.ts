import { expect, it } from 'vitest'
import type { LoopOutcome } from '../../../shared/loop/outcome.ts'
import { stepResult } from '../../../shared/loop/plan/builders.testing.ts'
import { outcomeOf } from '../outcomes/records.testing.ts'
import { taskOutcomeOf } from './task-outcome.ts'

const stepOf = (tool: string) => [stepResult({ id: 's1', tool })]
const failedStep = (tool: string) => [{ ...stepResult({ id: 's1', tool }), state: 'failed' as const }]

it.each<[Partial<LoopOutcome>, object]>([
  [
    { status: 'needs_user', why: 'plan_ask', steps: stepOf('look') },
    { outcome: 'needs_input', extra: { turns: 1 } },
  ],
  [
    { status: 'needs_user', why: 'plan_ask', steps: stepOf('files') },
    { outcome: 'gave_up', extra: { give_up_class: 'needs_user' } },
  ],
  [
    { status: 'failed', why: 'planner_failed_signed-out' },
    { outcome: 'gave_up', errorClass: 'signed-out' },
  ],
  [{ status: 'stopped' }, { outcome: 'aborted' }],
  [
    { status: 'done', done_basis: 'answer', steps: failedStep('computer') },
    { outcome: 'gave_up', extra: { give_up_class: 'step_failed' } },
  ],
  [{ status: 'done', done_basis: 'answer', steps: failedStep('look') }, { outcome: 'done' }],
])('taskOutcomeOf(%j) is %j', (fields, expected) => {
  expect(taskOutcomeOf(outcomeOf(fields))).toMatchObject(expected)
})
