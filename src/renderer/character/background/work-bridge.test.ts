/*
 * Checks that the work bridge shows a crew as a background task and turns what is said to that
 * task into crew actions. The setup feeds one crew through a fake page bridge and returns the task
 * that a follower sees, together with the recorded crew calls without their crew id.
 */
import { expect, it, vi } from 'vitest'
import type { CrewRun, CrewWorker } from '../../../shared/crews/crew.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { createWorkBridge } from './work-bridge.ts'

const workerOf = (id: string, state: CrewWorker['state'], progress = ''): CrewWorker => ({
  id,
  label: id.toUpperCase(),
  role: 'other',
  surfaces: [],
  costUsd: 0,
  artifacts: [],
  skipped: [],
  state,
  progress,
})

/** Follows one crew, and returns it as the page sees it. */
function setUp(fields: Partial<CrewRun>) {
  const crew = {
    id: '1',
    goal: 'build the site',
    status: 'running',
    workers: [],
    ...fields,
  } as unknown as CrewRun
  const crewControl = vi.fn<Window['jarn']['crewControl']>(async () => ({ ok: true }))
  // Does nothing until follow subscribes and puts its own callback here, so follow has to run
  // before the crew is sent.
  let take = (_crews: readonly CrewRun[]) => {}
  const bridge = createWorkBridge({
    getBackgroundTasks: async () => [],
    crewList: async () => [],
    onBackgroundTasksUpdate(callback: (tasks: BackgroundTask[]) => void) {
      callback([])
      return () => {}
    },
    onCrewUpdate(callback: typeof take) {
      take = callback
      return () => {}
    },
    crewControl,
  } as never)
  let seen: readonly BackgroundTask[] = []
  bridge.follow((tasks) => {
    seen = tasks
  })
  // The listener hears nothing until both lists are there. The empty task list came during follow,
  // so this call completes the pair, and the crew's task is the first in the list.
  take([crew])
  const calls = () => crewControl.mock.calls.map(([, action, input]) => [action, input])
  return { bridge, task: () => seen[0], calls }
}

it('passes an answer on to the one worker that asks', async () => {
  const { bridge, task, calls } = setUp({
    workers: [workerOf('server', 'waiting_for_input', 'Which port?'), workerOf('docs', 'running')],
  })
  expect(task()).toMatchObject({ status: 'waiting_for_input', question: 'SERVER asks: Which port?' })
  expect(await bridge.answer('', 'crew-1', '8080')).toMatchObject({ delivered: true })
  expect(calls()).toEqual([['answer', { workerId: 'server', text: '8080' }]])
})

it.each([
  ['Keep going', ['continue-budget']],
  ['yes', ['continue-budget']],
  ['Stop', ['stop']],
  ['ten more dollars', []],
])('takes %j at the safety net as %j', async (said, actions) => {
  const { bridge, task, calls } = setUp({ budgetAsk: { at: '' } })
  const { delivered, detail } = await bridge.answer('', 'crew-1', said)
  expect(calls().map(([action]) => action)).toEqual(actions)
  // An unclear reply such as "ten more dollars" is not delivered, and its detail repeats the
  // question that the task shows.
  expect(delivered || detail === task()?.question).toBe(true)
})

it('steers every working worker', async () => {
  // The completed worker must get neither the pause nor the message. The stop goes to the crew as
  // a whole, so it carries no worker.
  const { bridge, calls } = setUp({ workers: [workerOf('a', 'running'), workerOf('b', 'completed')] })
  await bridge.control('crew-1', 'pause')
  await bridge.control('crew-1', 'message', { text: 'use tabs' })
  await bridge.cancel('crew-1')
  expect(calls()).toEqual([
    ['pause-worker', { workerId: 'a' }],
    ['tell', { workerId: 'a', text: 'use tabs' }],
    ['stop', undefined],
  ])
})
