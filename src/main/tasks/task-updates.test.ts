import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createIpcClient } from '../../preload/client.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { BackgroundTask } from '../../shared/tasks/task.ts'
import { type FakeWindow, fakeWindow } from '../lifecycle/application.testing.ts'
import { ownTasks } from './own-tasks.ts'
import { taskRecord } from './records/task.testing.ts'
import { createTaskUpdates } from './task-updates.ts'

beforeEach(() => void vi.spyOn(console, 'warn').mockReturnValue())
afterEach(() => vi.restoreAllMocks())

function setUp() {
  const character = fakeWindow()
  const state = { listens: true, plansLoaded: true }
  const island = fakeWindow()
  let listed: BackgroundTask[] = []
  const asks: unknown[] = []
  const updates: string[] = []
  function hear({ endpoint }: FakeWindow) {
    const client = createIpcClient(endpoint)
    client.onDomainEvent(IPC_DOMAIN.island, 'guide:ask', (ask) => asks.push(ask))
    client.onDomainEvent(IPC_DOMAIN.background, 'jarn:backgroundTasks:update', (tasks) =>
      updates.push(tasks.map(({ id }) => id).join()),
    )
  }
  hear(character)
  hear(island)
  const jobs = { onTasks: vi.fn(), list: () => ['job'] }
  const userModel = { onBackgroundTasks: vi.fn(), onJobs: vi.fn() }
  const update = vi.fn((rows: string[]) => rows.filter((row) => !row.includes('same')))
  const announcePlans = vi.fn()
  const hooks = createTaskUpdates<string>({
    getCharacterWindow: () => character.window,
    getIslandWindow: () => island.window,
    characterListens: () => state.listens,
    publishOperations() {
      throw new Error('no hub')
    },
    recordTelemetry: () => {},
    own: (tasks) => ownTasks(tasks, 'ada'),
    followInPip: () => {},
    getJobStore: () => jobs,
    userModel,
    getPlans: () => (state.plansLoaded ? { update } : null),
    announcePlans,
    projectRootOf: (path) => (path === '/web/src' ? '/web' : ''),
    reportPlanUpdate: (task, file, rootOf) =>
      file ? `${task.id} ${file} ${rootOf('/web/src')} ${rootOf('/x')}` : null,
    taskResultPlanUpdate: ({ id }) => (id === 'plain' ? null : `result ${id}`),
    draftFile: 'draft.md',
    delegateFollowup: (_deliver, draft) => (draft ? `paste ${draft}` : null),
    markDelivered(id) {
      const task = listed.find((each) => each.id === id)!
      task.delivered = true
      // The manager emits every change of a task, including this one.
      hooks.onChange([task])
    },
  })
  const onChange = (tasks: BackgroundTask[]) => {
    listed = tasks
    hooks.onChange(tasks)
  }
  return {
    hooks: { ...hooks, onChange },
    state,
    island,
    asks,
    updates,
    jobs,
    userModel,
    update,
    announcePlans,
  }
}

const done = taskRecord
const notes = { kind: 'app', app: 'Notes', display: 'Notes' } as const
const draft = (id: string) => done(id, { deliver: notes, workspacePath: `/tasks/${id}/` })

it('pastes a finished draft once, also after a relaunch and however many tasks there are', () => {
  const first = setUp()
  const tasks = Array.from({ length: 150 }, (_, n) => draft(`t${n}`))
  first.hooks.onChange(tasks)
  first.hooks.onChange(tasks)
  expect(first.asks).toHaveLength(150)
  expect(first.asks[0]).toBe('paste /tasks/t0/draft.md')

  const relaunched = setUp()
  relaunched.hooks.onChange(tasks)
  relaunched.hooks.onChange([
    done('a', { deliver: { kind: 'service', service: 'docs', display: 'Docs' } }),
    { ...draft('b'), status: 'running' },
    done('c', { deliver: notes }),
  ])
  expect(relaunched.asks).toEqual([])
})

it('shows a page only the tasks of the signed-in account, and those of nobody', () => {
  const { hooks, updates } = setUp()
  hooks.onChange([
    done('ada', { account: 'ada', memoryScope: 'ben' }),
    done('ben', { account: 'ben' }),
    done('earlier-ben', { memoryScope: 'ben' }),
    done('signed-out', { memoryScope: 'signed-out' }),
    done('unknown'),
  ])
  expect(updates).toEqual(Array(2).fill('ada,signed-out,unknown'))
})

it('keeps a draft until a page takes asks', () => {
  const { hooks, state, asks } = setUp()
  state.listens = false
  const task = draft('t')
  hooks.onChange([task])
  expect([asks, task.delivered]).toEqual([[], undefined])
  state.listens = true
  hooks.deliverDrafts([task])
  expect(asks).toEqual(['paste /tasks/t/draft.md'])
})

it('adds each result to its project’s plan once', () => {
  const { hooks, state, update, announcePlans } = setUp()
  state.plansLoaded = false
  const tasks = Array.from({ length: 250 }, (_, n) => done(`t${n}`))
  hooks.onChange(tasks)
  expect(update).not.toHaveBeenCalled()
  state.plansLoaded = true
  hooks.onChange([...tasks, done('late', { status: 'running' }), done('plain')])
  hooks.onChange([...tasks, done('late'), done('plain')])
  expect(update.mock.calls.map(([rows]) => rows.length)).toEqual([250, 1])
  hooks.onChange([done('same')])
  expect(announcePlans).toHaveBeenCalledTimes(2)
})

it('passes the list to every subscriber, even when one throws', () => {
  const { hooks, island, updates, jobs, userModel } = setUp()
  island.window.destroy()
  const tasks = [done('a', { status: 'queued' })]
  hooks.onChange(tasks)
  expect(updates).toEqual(['a'])
  expect(jobs.onTasks).toHaveBeenCalledWith(tasks)
  expect(userModel.onBackgroundTasks).toHaveBeenCalledWith(tasks)
  expect(userModel.onJobs).toHaveBeenCalledWith(['job'])
})

it('files a report under the project that it is about', () => {
  const { hooks, state, update, announcePlans } = setUp()
  hooks.onReport(done('t'), '/reports/t.md')
  hooks.onReport(done('t'), '')
  expect(update.mock.calls).toEqual([[['t /reports/t.md /web /x']]])
  hooks.onReport(done('same'), '/reports/same.md')
  state.plansLoaded = false
  hooks.onReport(done('t'), '/reports/t.md')
  expect(announcePlans).toHaveBeenCalledTimes(1)
})
