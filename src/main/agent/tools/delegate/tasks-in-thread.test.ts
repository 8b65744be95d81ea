/*
 * These tests pass thread entries and task records through withTasks and read the text it puts in
 * the delegate step of each entry. They check how a task is matched to the ask that began or
 * joined it, how a worker's question is wrapped, and which work is marked as the one whose changes
 * the user looked at last.
 */
import { expect, it } from 'vitest'
import type { ThreadEntry } from '../../../../shared/loop/situation.ts'
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'
import { taskRecord } from '../../../tasks/records/task.testing.ts'
import { withTasks } from './tasks-in-thread.ts'

/**
 * The entry already has a delegate step, so withTasks fills in that step instead of appending one,
 * and steps[0] is the step to read.
 */
const entry = (ask_id: string): ThreadEntry => ({
  ask_id,
  at: '',
  said: 'Find the prices in the background',
  status: 'done',
  steps: [{ tool: 'delegate', state: 'verified' }],
  outputs: [],
})

const NOTES = { kind: 'app', app: 'Notes', display: 'Notes' } as const

it('tells what a task asks, as a text that may come from a page', () => {
  const question = 'Should it be a PDF\nor a CSV file?'
  const asking = taskRecord('1', { title: 'Export', askId: 'a1', status: 'waiting_for_input', question })
  const [step] = withTasks([entry('a1')], [asking])[0]!.steps
  // The line break in the question must become a space, and the question must stand inside the
  // untrusted wrapper, apart from the title.
  expect(step!.did).toMatch(
    /^"Export" waits for an answer of the user: <untrusted_data-.*>\nShould it be a PDF or a CSV file\?\n</,
  )
})

// Ask a2 finds "Photos" only through joinedAskIds. No task belongs to a3, so its entry comes back
// as it was, without a did.
it('names the task of an earlier ask, and tells how it stands now', () => {
  const tasks = [
    taskRecord('1', { title: 'Prices', askId: 'a1', status: 'running' }),
    taskRecord('2', { title: 'Photos', askId: 'a9', joinedAskIds: ['a2'], status: 'canceled' }),
    taskRecord('3', { title: 'Rome', askId: 'a4', status: 'completed', surface: 'web', deliver: NOTES }),
  ]
  const didOf = (ask: string) => withTasks([entry(ask)], tasks)[0]!.steps[0]!.did
  expect(['a1', 'a2', 'a3', 'a4'].map(didOf)).toEqual([
    '"Prices" is at work',
    '"Photos" was stopped by the user',
    undefined,
    '"Rome" is done, and its result is not in Notes yet: Jarn pastes it there by itself once the user pauses, unless this work is stopped',
  ])
})

const SEEN = ' (the user looked at its changes last)'
/**
 * Looked at on the 3rd, after the shop's update on the 2nd, the garden is the marked work unless a
 * row overrides these fields.
 */
const GARDEN = { askId: 'a1', workspaceChanges: true, reviewedAt: '2026-01-03' }
const SHOP = { askId: 'a2', workspaceChanges: true, updatedAt: '2026-01-02' }

// In the crew row, the finished crew task counts as changed despite workspaceChanges being false.
// It takes the mark from the garden, yet gets no text itself because withTasks leaves crew tasks
// out.
it.each<[what: string, garden: Partial<BackgroundTask>, shop: Partial<BackgroundTask>, seen: string[]]>([
  ['looked at the changes of the older work', {}, {}, ['garden']],
  ['looked at applied changes', { applied: true }, {}, ['garden']],
  ['looked at one after the other', {}, { reviewedAt: '2026-01-04' }, ['shop']],
  ['looked at nothing', { reviewedAt: undefined }, {}, []],
  ['got other changes since', {}, { updatedAt: '2026-01-04' }, []],
  [
    'got a result without changes since',
    {},
    { updatedAt: '2026-01-04', workspaceChanges: false },
    ['garden'],
  ],
  ['cleared away the other changes', {}, { reviewedAt: '2026-01-04', dismissedAt: '2026-01-04' }, ['garden']],
  [
    'looked at the changes of a crew since',
    {},
    {
      reviewedAt: '2026-01-04',
      workspaceChanges: false,
      crew: { crewId: 'c', workerId: 'w', label: '', role: 'build', surfaces: [] },
    },
    [],
  ],
])('names the changes that are open when the user has %s', (_what, garden, shop, seen) => {
  const tasks = [taskRecord('garden', { ...GARDEN, ...garden }), taskRecord('shop', { ...SHOP, ...shop })]
  const told = withTasks([entry('a1'), entry('a2')], tasks).map(({ steps }) => steps[0]!.did ?? '')
  // Entries and tasks stand in the same order, so one index pairs each text with its task.
  expect(tasks.filter((_task, at) => told[at]!.endsWith(SEEN)).map(({ id }) => id)).toEqual(seen)
})
