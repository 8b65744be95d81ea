import { expect, it } from 'vitest'
import type { ThreadEntry } from '../../../../shared/loop/situation.ts'
import { taskRecord } from '../../../tasks/records/task.testing.ts'
import { withTasks } from './tasks-in-thread.ts'

const entry = (ask_id: string): ThreadEntry => ({
  ask_id,
  at: '',
  said: 'Find the prices in the background',
  status: 'done',
  steps: [{ tool: 'delegate', state: 'verified' }],
  outputs: [],
})

it('names the task of an earlier ask, and tells how it stands now', () => {
  const tasks = [
    taskRecord('1', { title: 'Prices', askId: 'a1', status: 'running' }),
    taskRecord('2', { title: 'Photos', askId: 'a9', joinedAskIds: ['a2'], status: 'canceled' }),
  ]
  const didOf = (ask: string) => withTasks([entry(ask)], tasks)[0]!.steps[0]!.did
  expect(['a1', 'a2', 'a3'].map(didOf)).toEqual([
    '"Prices" is at work',
    '"Photos" was stopped by the user',
    undefined,
  ])
})
