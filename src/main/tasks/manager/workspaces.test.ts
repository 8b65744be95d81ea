/*
 * Checks what becomes of private copies once tasks are finished, using real task records and a
 * scratch folder but stubbed runtimes, queue and clock. Each test adds records, calls one method
 * of the workspaces, and then looks at the fields written to those same record objects. `closed`
 * collects the runtimes that were let go, and `busy` names those that still have something
 * running.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import type { ProjectCopies } from '../contract/project-copies.ts'
import { taskRecord } from '../records/task.testing.ts'
import { TaskRecords } from '../records/task-records.ts'
import { runtimeDeps, scratchFolder } from '../runtime/runtime.testing.ts'
import { createWorkspaces } from './workspaces.ts'

const NOW = Date.parse('2026-01-10T00:00:00Z')
/**
 * Counts back from the fixed clock, so 8 days is past the 7 that a finished copy is kept and 1 day
 * is within them.
 */
const daysAgo = (days: number) => new Date(NOW - days * 86_400_000).toISOString()

function setUp(copies: Partial<ProjectCopies>) {
  vi.spyOn(console, 'log').mockReturnValue()
  const folder = scratchFolder()
  const records = new TaskRecords({ onRemoved() {} })
  const closed: string[] = []
  const busy = new Set<string>()
  const workspaces = createWorkspaces({
    folder,
    records,
    runtimes: {
      get: (id: string) => ({ isBusy: () => busy.has(id) }),
      close: async (id: string) => void closed.push(id),
    } as never,
    queue: { holds: () => false } as never,
    copies: { ...runtimeDeps().copies, ...copies },
    redact: (text) => text,
    isDisposed: () => false,
    now: () => NOW,
  })
  const add = (id: string, more: Partial<BackgroundTask> = {}) => {
    // Recent by default, so a task is pruned only if a test makes it old, applied or dismissed.
    const task = taskRecord(id, { updatedAt: daysAgo(1), ...more })
    records.add(task)
    return task
  }
  return { workspaces, add, closed, busy, folder }
}

it('lets go of the copies of old, applied and dismissed tasks, unless something still runs there', async () => {
  // Keeps the statuses that the prune is given. A live task is passed as a copy marked running,
  // while its own record stays as it was.
  const statuses: Record<string, string> = {}
  const { workspaces, add, closed, busy } = setUp({
    async pruneBackgroundWorkspaces(_folder, tasks) {
      for (const { id, status } of tasks) statuses[id] = status
      // 'gone' has no record and must be skipped without an error.
      return [{ id: 'old', patch: '/old.patch' }, { id: 'gone' }]
    },
  })
  const old = add('old', { updatedAt: daysAgo(8) })
  add('new')
  add('applied', { applied: true })
  add('serving', { dismissedAt: daysAgo(1) })
  busy.add('serving')
  const deliver = { kind: 'app', app: 'Notes', display: 'Notes' } as const
  // Dismissed like 'pasted', but its draft is not delivered yet and lies in the copy, so the copy
  // has to stay.
  add('draft waits', { dismissedAt: daysAgo(1), deliver })
  add('pasted', { dismissedAt: daysAgo(1), deliver, delivered: true })
  await workspaces.pruneWorkspaces()
  expect(closed).toEqual(['old', 'applied', 'pasted'])
  expect(statuses).toMatchObject({ serving: 'running', 'draft waits': 'running', pasted: 'completed' })
  expect(old).toMatchObject({
    workspacePruned: { patch: '/old.patch' },
    resultPath: '/old.patch',
    execution: { recoverable: false },
    updatedAt: daysAgo(8),
  })
})

it('keeps the changes of a removed crew copy with each of its workers', async () => {
  const { workspaces, add, folder } = setUp({})
  const [first, second] = [add('a'), add('b')]
  const patch = join(folder, 'crew.patch')
  writeFileSync(patch, 'changes')
  // An id without a record must not keep the workers after it from getting their patch. Each gets
  // a file in a folder named by its id.
  await workspaces.crewCopyRemoved(['a', 'missing', 'b'], patch)
  for (const task of [first, second]) expect(readFileSync(task.resultPath!, 'utf8')).toBe('changes')
})

it('drops the finding about a copy when the user acted meanwhile', async () => {
  let second: BackgroundTask | undefined
  const { workspaces, add } = setUp({
    async workspaceHasChanges({ path }) {
      // Stands for a user's act during the check: the time read before the await no longer
      // matches, so the answer for 'b' is dropped.
      if (path === '/b') second!.updatedAt = daysAgo(0)
      return false
    },
  })
  // Both path and base are needed, or the task is passed over before its copy is looked at.
  const first = add('a', { workspacePath: '/a', workspaceBase: 'abc' })
  second = add('b', { workspacePath: '/b', workspaceBase: 'abc' })
  await workspaces.refreshCompletedWorkspaceOutcomes()
  expect([first.workspaceChanges, second.workspaceChanges]).toEqual([false, undefined])
})
