/*
 * Feeds task lists to the telemetry with a clock set by hand and checks the events passed to
 * track: one start once the provider is known, one end, and nothing for tasks clearly older than
 * the run.
 */
import { expect, it, vi } from 'vitest'
import type { BackgroundTask } from '../../shared/tasks/task.ts'
import { taskRecord } from './records/task.testing.ts'
import { createBackgroundTelemetry } from './telemetry.ts'

const START = Date.parse('2026-01-01T12:00:00Z')

function setUp() {
  const track = vi.fn()
  const clock = { now: START }
  const telemetry = createBackgroundTelemetry(track, () => clock.now)
  const task = (ageMs: number, more: Partial<BackgroundTask> = {}) =>
    taskRecord('t', { createdAt: new Date(START - ageMs).toISOString(), ...more })
  return { track, clock, task, ...telemetry }
}

it('reports the start and the end of a task once', () => {
  const { track, clock, task, onTasks, onProvider } = setUp()
  onTasks([task(0, { status: 'running' })])
  expect(track).not.toHaveBeenCalled()
  // The running task could not be reported while its provider was unknown; the code matches the
  // 5xx pattern and becomes 'trouble'.
  onProvider('t', 'local', 'provider_503')
  onTasks([task(0, { status: 'running', trigger: 'delegate' })])
  clock.now += 5000
  // A trigger outside the known set turns into 'unknown', and 0.125 dollars is 12.5 cents, rounded
  // to 13.
  const done = task(0, { trigger: 'other', usage: { costUsd: 0.125 }, outcome: 'proposed' })
  onTasks([done])
  onTasks([done])
  expect(track.mock.calls).toEqual([
    [
      'background_task_started',
      expect.objectContaining({ trigger: 'delegate', provider: 'local', fallback_reason: 'trouble' }),
    ],
    [
      'background_task_ended',
      {
        trigger: 'unknown',
        provider: 'local',
        kind: 'agent-task',
        surface: 'project',
        outcome: 'completed',
        result: 'proposed',
        duration_ms: 5000,
        cost_cents: 13,
      },
    ],
  ])
})

it('reports no task that an earlier run of the application began', () => {
  const { track, task, onTasks } = setUp()
  onTasks([task(1001)])
  expect(track).not.toHaveBeenCalled()
  // Exactly 1000 ms still counts as this run, and a finished task without a provider reports start
  // and end together.
  onTasks([{ ...task(1000), id: 'new' }])
  expect(track).toHaveBeenCalledTimes(2)
})
