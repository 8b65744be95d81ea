import { expect, it } from 'vitest'
import { type StandingFacts, type TaskStanding, taskStanding } from './standing.ts'

const done: StandingFacts = { status: 'completed' }
const changed: StandingFacts = { ...done, workspaceChanges: true }

it.each<[task: StandingFacts, standing: TaskStanding]>([
  [{ status: 'queued' }, 'queued'],
  [{ status: 'waiting_for_input' }, 'asks'],
  [{ status: 'paused', outcome: 'partial' }, 'paused'],
  [{ status: 'paused', recovery: { required: true } }, 'to be checked'],
  [done, 'done'],
  [{ ...done, failedCheck: 'npm test' }, 'partly done'],
  [{ ...done, success: 'partial' }, 'partly done'],
  [{ ...done, success: 'failed' }, 'failed'],
  [{ ...done, outcome: 'partial' }, 'partly done'],
  [changed, 'unapplied'],
  [{ ...changed, success: 'failed' }, 'unapplied'],
  [{ ...changed, applied: true }, 'applied'],
  [{ ...changed, crew: {} }, 'done'],
  // Nobody has looked into the copy yet.
  [{ ...done, workspacePath: '/copy' }, 'unapplied'],
  [{ ...done, workspacePath: '/copy', surface: 'web' }, 'done'],
  [{ ...done, connectorOutcome: 'read_back', applied: true }, 'to be checked'],
  [{ ...done, connectorOutcome: 'read_back', verification: { at: '' } }, 'done'],
  [{ status: 'failed' }, 'failed'],
  [{ status: 'failed', applied: true }, 'applied'],
  [{ status: 'canceled' }, 'stopped'],
])('says of %j that it is "%s"', (task, standing) => {
  expect(taskStanding(task)).toBe(standing)
})
