/*
 * Drives the queue with an array of tasks and a `run` that only marks a task as running, so the
 * tests read what was started from the statuses. A started task keeps its slot, and with it its
 * folder, until a test calls `release`.
 */
import { expect, it } from 'vitest'
import { CREW_LIMITS } from '../../../shared/tasks/concurrency.ts'
import type { BackgroundTask, TaskCrewLink } from '../../../shared/tasks/task.ts'
import { taskRecord } from '../records/task.testing.ts'
import { createTaskQueue } from './task-queue.ts'

const crew = (crewId: string): { crew: TaskCrewLink } => ({
  crew: { crewId, workerId: 'w', label: 'W', role: 'build', surfaces: [] },
})

function setUp() {
  const tasks: BackgroundTask[] = []
  const queue = createTaskQueue({
    tasks: () => tasks,
    // Has no await, so the status is set before `pump` returns.
    async run(task) {
      task.status = 'running'
    },
  })
  const add = (id: string, more: Partial<BackgroundTask> = {}) =>
    void tasks.push(taskRecord(id, { status: 'queued', ...more }))
  const running = () => tasks.filter(({ status }) => status === 'running').map(({ id }) => id)
  return { queue, add, running }
}

it('counts the workers of a crew apart from other tasks', () => {
  const { queue, add, running } = setUp()
  const projectPath = '/shop'
  for (let n = 0; n <= CREW_LIMITS.backgroundRunning; n++) add(`task${n}`)
  // One worker too many, like the tasks above. Their common folder stops none of them, as slots of
  // the same crew are left out of the folder check.
  for (let n = 0; n <= CREW_LIMITS.workers; n++) add(`worker${n}`, { ...crew('a'), projectPath })
  queue.pump()
  const ids = running()
  expect(ids.filter((id) => id.startsWith('task'))).toHaveLength(CREW_LIMITS.backgroundRunning)
  expect(ids.filter((id) => id.startsWith('worker'))).toHaveLength(CREW_LIMITS.workers)
})

it.each([
  ['/shop', '/shop/web', false],
  ['/shop/web', '/shop', false],
  ['/shop', '/shop-admin', true],
  ['/', '/shop', false],
  ['C:\\shop', 'C:\\shop\\web\\', false],
])('with a task in %s, starts one in %s: %s', (first, second, starts) => {
  const { queue, add, running } = setUp()
  add('first', { projectPath: first })
  add('second', { projectPath: second })
  // Stays queued in each row: the folder is held by 'second' once that runs, and by 'first' until
  // then.
  add('another crew', { projectPath: second, ...crew('b') })
  queue.pump()
  expect(running()).toEqual(starts ? ['first', 'second'] : ['first'])
  if (starts) return
  // Frees the folder but leaves the status, so 'first' is still listed below.
  queue.release('first')
  queue.pump()
  expect(running()).toEqual(['first', 'second'])
})
