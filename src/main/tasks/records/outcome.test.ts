/*
 * Checks what a task record says about its result. A table of single fields goes through
 * `outcomeOf`. The second test then writes one state file after another into a temporary folder
 * and lets `restoreTaskRecovery` bring a new record in line with it, so its steps depend on the
 * file that the last `store` left.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { outcomeOf } from './outcome.ts'
import { restoreTaskRecovery } from './recovery.ts'
import { taskRecord } from './task.testing.ts'

// Several rows set `applied` and differ in what overrules it: a coding agent gets no outcome, a
// required check stays 'uncertain', a verification makes it 'verified', and a failed task still
// counts as 'applied'.
it.each<[Partial<BackgroundTask>, string | undefined]>([
  [{ provider: 'codex', applied: true }, undefined],
  [{ recovery: { required: true, calls: [] }, applied: true }, 'uncertain'],
  [{ verification: { at: '' }, applied: true }, 'verified'],
  [{ connectorOutcome: 'read_back', applied: true }, 'uncertain'],
  [{ status: 'failed', applied: true }, 'applied'],
  [{ status: 'failed' }, 'failed'],
  [{ workspacePath: '/copy' }, 'proposed'],
  [{ success: 'partial' }, 'partial'],
  [{ workspaceChanges: false }, undefined],
  [{ kind: 'build-project' }, undefined],
  [{ status: 'paused' }, 'partial'],
  [{ status: 'running' }, undefined],
])('judges the result of %j as %s', (fields, outcome) => {
  expect(outcomeOf(taskRecord('t', fields))).toBe(outcome)
})

it('asks for a check of a step that a stop cut off, until the user has checked it', () => {
  const resources = mkdtempSync(join(tmpdir(), 'jarn-tasks-'))
  const store = (state: object | string) => {
    mkdirSync(join(resources, 't'), { recursive: true })
    writeFileSync(
      join(resources, 't', 'state.json'),
      typeof state === 'string' ? state : JSON.stringify(state),
    )
  }
  // Builds a new paused record on each call, so that no recovery carries over from the step
  // before. Of the commands, `npm` alone is allowed.
  const restored = (fields: Partial<BackgroundTask> = {}) => {
    const task = taskRecord('t', { status: 'paused', ...fields })
    restoreTaskRecovery(task, resources, (command) => command === 'npm')
    return task
  }
  const publish = { id: '2', name: 'run_command', label: 'run_command npm publish' }
  const read = { id: '1', name: 'search', label: 'search', readOnly: true }
  const workspace = { path: resources, base: 'abc' }
  const checkpoint = { messages: [], pending: [read, publish] }

  // No state file exists yet, so the function returns early with the `recoverable: false` that it
  // sets first.
  expect(restored().execution?.recoverable).toBe(false)
  store({ workspace, inbox: [], checkpoint })
  expect(restored()).toMatchObject({
    outcome: 'uncertain',
    recovery: { required: true, calls: [publish] },
    execution: { recoverable: true },
    workspacePath: resources,
    workspaceBase: 'abc',
  })
  // A `reconciledAt` keeps the same cut-off call from being asked about again.
  const checked = { required: false, calls: [publish], reconciledAt: '2026-01-01' }
  expect(restored({ recovery: checked }).recovery).toEqual(checked)
  store({ workspace, inbox: [], checkpoint: { ...checkpoint, pending: [read] } })
  expect(restored().recovery).toBeUndefined()
  // Shares the id '2' with `publish`, because harmless calls are found in the messages and matched
  // to the pending ones by id.
  const call = { type: 'tool_use', id: '2', name: 'run_command', input: { command: 'npm', args: ['test'] } }
  const messages = [{ role: 'assistant', content: [call] }]
  store({ workspace, inbox: [], checkpoint: { ...checkpoint, messages } })
  expect(restored().recovery).toMatchObject({ required: true })
  // The other workers of a crew would wait for the user.
  expect(restored({ crew: {} as never }).recovery).toBeUndefined()
  store('{')
  expect(restored().error).toContain('could not be read')
})
