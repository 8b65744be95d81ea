/*
 * Checks which copies the pruning removes, with a fixed clock and with ages set by hand. The first
 * test goes through the states of a task, and the second covers copies that no task record belongs
 * to.
 */
import { existsSync, mkdirSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { taskRecord } from '../records/task.testing.ts'
import { copiesFor } from './copies.testing.ts'

const DAY_MS = 86_400_000
/**
 * Months count from 0 here, so 5 is June.
 */
const NOW = Date.UTC(2026, 5, 1)
const daysAgo = (days: number) => new Date(NOW - days * DAY_MS)

// Exactly 7 days is still kept and 7.1 is not. The rows with 9 days are past that limit, so
// something other than age must keep them: the running status, the surface or the open recovery.
it.each<[what: string, isKept: boolean, task: Partial<BackgroundTask> | null]>([
  ['a running task', true, { status: 'running', updatedAt: daysAgo(9).toISOString() }],
  ['a task that ended a week ago', true, { status: 'completed', updatedAt: daysAgo(7).toISOString() }],
  ['a task that ended earlier', false, { status: 'failed', updatedAt: daysAgo(7.1).toISOString() }],
  ['a dismissed task', false, { status: 'completed', updatedAt: daysAgo(1).toISOString(), dismissedAt: 'x' }],
  [
    'a dismissed task without a project',
    true,
    { status: 'completed', updatedAt: daysAgo(9).toISOString(), dismissedAt: 'x', surface: 'web' },
  ],
  [
    'a task whose last step is to be checked',
    true,
    { status: 'failed', updatedAt: daysAgo(9).toISOString(), recovery: { required: true, calls: [] } },
  ],
  ['no task, last used 30 days ago', true, null],
])('keeps the copy of %s: %s', async (_what, isKept, task) => {
  const home = tempFolder()
  const checkout = join(home, 'tasks/1/checkout')
  const logs = join(home, 'tasks/1/logs')
  // The logs share the fate of the checkout.
  for (const folder of [checkout, logs]) mkdirSync(folder, { recursive: true })
  const state = join(home, 'tasks/1/state.json')
  writeFileSync(state, '{}')
  // Has to follow the write, which would set the time to now. It matters for the row without a
  // task, where this age counts.
  utimesSync(state, daysAgo(30), daysAgo(30))
  const copies = copiesFor(home, { now: () => NOW })
  const tasks = task ? [taskRecord('1', task)] : []
  // No patch is named in the result, as the state file holds no workspace.
  expect(await copies.pruneBackgroundWorkspaces(join(home, 'tasks'), tasks)).toEqual(
    isKept ? [] : [{ id: '1' }],
  )
  expect([checkout, logs].map((folder) => existsSync(folder))).toEqual([isKept, isKept])
})

it('prunes a copy without a task after 30 days', async () => {
  const home = tempFolder()
  // `unknown` gets no state file, so its age cannot be told from one and it stays.
  for (const id of ['old', 'unknown']) mkdirSync(join(home, 'tasks', id, 'checkout'), { recursive: true })
  // Content that cannot be parsed does not protect a copy; the file's time is enough.
  writeFileSync(join(home, 'tasks/old/state.json'), 'damaged')
  utimesSync(join(home, 'tasks/old/state.json'), daysAgo(31), daysAgo(31))
  const copies = copiesFor(home, { now: () => NOW })
  expect(await copies.pruneBackgroundWorkspaces(join(home, 'tasks'), [])).toEqual([{ id: 'old' }])
  expect(existsSync(join(home, 'tasks/unknown/checkout'))).toBe(true)
})
