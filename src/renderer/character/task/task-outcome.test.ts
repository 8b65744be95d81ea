/*
 * Table test for how a finished loop outcome is mapped to the outcome reported for the task.
 * `outcomeOf` completes each partial row, so the rows without a `status` depend on its defaults
 * leading to the `done` branch. `toMatchObject` compares just the listed fields, so a row says
 * nothing about the others.
 */
import { expect, it } from 'vitest'
import type { LoopOutcome } from '../../../shared/loop/outcome.ts'
import { stepResult } from '../../../shared/loop/plan/builders.testing.ts'
import type { StepState } from '../../../shared/loop/steps.ts'
import { outcomeOf } from '../outcomes/records.testing.ts'
import { taskOutcomeOf } from './task-outcome.ts'

const stepOf = (tool: string) => [stepResult({ id: 's1', tool })]
/**
 * Every step here uses `computer`, which the rows below need to count as an acting tool. The ids
 * `s0`, `s1` follow the order, and that order decides which act was the last.
 */
const stepsThat = (...states: StepState[]) =>
  states.map((state, at) => ({ ...stepResult({ id: `s${at}`, tool: 'computer' }), state }))
const failedStep = (tool: string) => [{ ...stepResult({ id: 's1', tool }), state: 'failed' as const }]
const FAILED = { outcome: 'gave_up', extra: { give_up_class: 'step_failed' } }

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
  [{ done_basis: 'verified', steps: stepsThat('verified', 'failed', 'skipped'), lacks: 'means' }, FAILED],
  [{ done_basis: 'verified', steps: stepsThat('verified', 'failed') }, { outcome: 'done' }],
  [{ done_basis: 'verified', steps: stepsThat('failed', 'verified'), lacks: 'facts' }, { outcome: 'done' }],
  [{ steps: stepsThat('failed', 'skipped') }, FAILED],
  [{ steps: failedStep('look'), lacks: 'facts' }, { outcome: 'done' }],
])('taskOutcomeOf(%j) is %j', (fields, expected) => {
  expect(taskOutcomeOf(outcomeOf(fields))).toMatchObject(expected)
})
