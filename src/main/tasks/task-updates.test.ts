/*
 * Drives the hooks of createTaskUpdates with fake windows, a task list and a clock that moves only
 * when a test advances it. A test changes the state that setUp returns to steer what the hooks
 * read, sends tasks through onChange, and reads the asks and updates that the IPC clients have
 * collected. Marking a task as delivered runs onChange again inside the call that marks it. As
 * publishOperations throws, a list reaches the later subscribers only because runSteps carries on
 * after an error.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createIpcClient } from '../../preload/client.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { UserIdleReading } from '../../shared/ipc/registry.ts'
import type { BackgroundTask } from '../../shared/tasks/task.ts'
import { type FakeWindow, fakeWindow } from '../lifecycle/application.testing.ts'
import { ownTasks } from './own-tasks.ts'
import { taskRecord } from './records/task.testing.ts'
import { createTaskUpdates } from './task-updates.ts'

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue()
  // Date moves along with these timers, so beforeQuit measures the same time that the tests
  // advance.
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function setUp() {
  const character = fakeWindow()
  const state = {
    listens: true,
    plansLoaded: true,
    isAskRunning: false,
    idle: { source: 'tap', idleMs: 60_000 } as UserIdleReading,
    isLocked: false,
  }
  const island = fakeWindow()
  let listed: BackgroundTask[] = []
  const asks: unknown[] = []
  const updates: string[] = []
  const delivered: string[] = []
  // Both windows listen, so one broadcast adds two entries to updates and to delivered, while an
  // ask goes to the character window alone.
  function hear({ endpoint }: FakeWindow) {
    const client = createIpcClient(endpoint)
    client.onDomainEvent(IPC_DOMAIN.island, 'guide:ask', (ask) => asks.push(ask))
    client.onDomainEvent(IPC_DOMAIN.background, 'jarn:backgroundTasks:update', (tasks) =>
      updates.push(tasks.map(({ id }) => id).join()),
    )
    client.onDomainEvent(IPC_DOMAIN.background, 'jarn:backgroundTasks:update', (tasks) =>
      delivered.push(tasks.map((task) => Boolean(task.delivered)).join()),
    )
  }
  hear(character)
  hear(island)
  const jobs = { onTasks: vi.fn(), list: () => ['job'] }
  const userModel = { onBackgroundTasks: vi.fn(), onJobs: vi.fn() }
  // A row with 'same' in it counts as no change; when nothing else was passed, the result is empty
  // and announcePlans must stay silent.
  const update = vi.fn((rows: string[]) => rows.filter((row) => !row.includes('same')))
  const announcePlans = vi.fn()
  const hooks = createTaskUpdates<string>({
    getCharacterWindow: () => character.window,
    getIslandWindow: () => island.window,
    list: () => listed,
    characterListens: () => state.listens,
    isGuideActive: () => state.isAskRunning,
    userIdle: () => state.idle,
    isLocked: () => state.isLocked,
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
    // Without a workspacePath no draft path arrives, and the null makes deliverNext mark the task
    // instead of pasting.
    delegateFollowup: (_deliver, draft) => (draft ? `paste ${draft}` : null),
    // Calls onChange before it returns. When deliverNext is the caller, the nested call sends the
    // newer list to the pages, and the outer one then stops because its own list is outdated.
    markDelivered(id, isDelivered) {
      // The manager emits every change of a task, including this one, with copies.
      onChange(listed.map((task) => (task.id === id ? { ...task, delivered: isDelivered } : task)))
    },
  })
  const onChange = (tasks: BackgroundTask[]) => {
    listed = tasks
    hooks.onChange(tasks)
  }
  return {
    hooks: { ...hooks, onChange },
    listed: () => listed,
    state,
    island,
    asks,
    updates,
    delivered,
    jobs,
    userModel,
    update,
    announcePlans,
  }
}

const done = taskRecord
const notes = { kind: 'app', app: 'Notes', display: 'Notes' } as const
const draft = (id: string) => done(id, { deliver: notes, workspacePath: `/tasks/${id}/` })

it('pastes each finished draft once, one after another, also after a relaunch', () => {
  const first = setUp()
  const tasks = Array.from({ length: 150 }, (_, n) => draft(`t${n}`))
  // Hands over t0 and starts the 2000 ms timer; the next change finds that timer set and hands
  // over nothing.
  first.hooks.onChange(tasks)
  first.hooks.onChange(first.listed())
  expect(first.asks).toEqual(['paste /tasks/t0/draft.md'])
  first.state.isAskRunning = true
  vi.advanceTimersByTime(60_000)
  expect(first.asks).toHaveLength(1)
  first.state.isAskRunning = false
  vi.advanceTimersByTime(2000)
  expect(first.asks.slice(1)).toEqual(['paste /tasks/t1/draft.md'])
  // 148 drafts remain, at one for each look of 2000 ms, which takes 296,000 ms, so 600,000 is
  // ample.
  vi.advanceTimersByTime(600_000)
  expect(new Set(first.asks).size).toBe(150)
  expect(first.asks).toHaveLength(150)
  expect(vi.getTimerCount()).toBe(0)

  // The new hooks remember nothing of the first ones, so only the delivered marks in the list can
  // hold these drafts back.
  const relaunched = setUp()
  relaunched.hooks.onChange(first.listed())
  relaunched.hooks.onChange([
    done('a', { deliver: { kind: 'service', service: 'docs', display: 'Docs' } }),
    { ...draft('b'), status: 'running' },
  ])
  vi.advanceTimersByTime(60_000)
  expect(relaunched.asks).toEqual([])
})

// The pause of 29,000 ms is one second short of the 30,000 that deliverNext asks for.
it.each([
  ['the user has just pressed a key', { idle: { source: 'tap', idleMs: 0 } }],
  ['the user has paused for a moment', { idle: { source: 'os', idleMs: 29_000 } }],
  ['an ask runs', { isAskRunning: true }],
  ['the screen is locked', { isLocked: true }],
] as const)('keeps a finished draft while %s', (_, given) => {
  const { hooks, state, asks, delivered } = setUp()
  const free = { ...state }
  Object.assign(state, given)
  hooks.onChange([draft('t')])
  vi.advanceTimersByTime(60_000)
  // One entry for each window: the looks in between send no update as long as no task is marked.
  expect([asks, delivered]).toEqual([[], ['false', 'false']])
  Object.assign(state, free)
  vi.advanceTimersByTime(2000)
  expect(asks).toEqual(['paste /tasks/t/draft.md'])
})

it('hands a draft that was taken back over again, once the user has paused', () => {
  const { hooks, state, asks, delivered } = setUp()
  const ask = 'paste /tasks/t/draft.md'
  hooks.onChange([draft('t')])
  expect(hooks.takeHandedDraft('paste it')).toBeUndefined()
  const handed = hooks.takeHandedDraft(ask)
  expect(hooks.takeHandedDraft(ask)).toBeUndefined()
  state.idle.idleMs = 0
  handed?.takeBack()
  expect(delivered.at(-1)).toBe('false')
  vi.advanceTimersByTime(60_000)
  expect(asks).toEqual([ask])
  state.idle.idleMs = 60_000
  vi.advanceTimersByTime(60_000)
  expect(asks).toEqual([ask, ask])
  expect(vi.getTimerCount()).toBe(0)
})

// beforeQuit takes the draft back while less than 2000 ms have passed since it was handed over,
// which holds for 100 but not for 10,000.
it.each([
  ['keeps a draft for the next start when Jarn quits right before its ask begins', 100, 'false'],
  ['keeps no draft whose ask another one has taken up', 10_000, 'true'],
])('%s', (_, quitsAfter, isDelivered) => {
  const { hooks, state, asks, delivered } = setUp()
  hooks.onChange([draft('t'), draft('next')])
  state.isAskRunning = true
  vi.advanceTimersByTime(quitsAfter)
  // Taking the draft back runs onChange, yet that hands over nothing because the quitting flag is
  // set first.
  hooks.beforeQuit()
  vi.advanceTimersByTime(60_000)
  expect([asks.length, delivered.at(-1)]).toEqual([1, `${isDelivered},false`])
})

it('pastes a finished draft at once when the time since the last input is not known', () => {
  const { hooks, state, asks } = setUp()
  state.idle = { source: 'none', idleMs: -1 }
  hooks.onChange([draft('t')])
  expect(asks).toHaveLength(1)
})

it('marks a task without a draft as delivered before the pages get its end', () => {
  const { hooks, state, asks, delivered } = setUp()
  state.idle.idleMs = 0
  // The onChange calls nest three deep: the first marks a, the second marks b, and only the
  // innermost, with nothing left to mark, sends its list to both windows.
  hooks.onChange([done('a', { deliver: notes }), done('b', { deliver: notes }), draft('c')])
  expect(delivered).toEqual(Array(2).fill('true,true,false'))
  expect(asks).toEqual([])
})

it('shows a page only the tasks of the signed-in account, and those of nobody', () => {
  const { hooks, updates } = setUp()
  // The account decides when there is one, so the ben scope doesn't hide the first task; without
  // an account the scope decides, and a task with neither is shown.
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
  const { hooks, state, asks, delivered } = setUp()
  // With no listening page deliverNext returns before it sets a timer, so nothing looks again
  // until deliverDrafts or another change.
  state.listens = false
  const task = draft('t')
  hooks.onChange([task])
  expect([asks, delivered]).toEqual([[], ['false', 'false']])
  state.listens = true
  hooks.deliverDrafts()
  expect(asks).toEqual(['paste /tasks/t/draft.md'])
})

it('adds each result to its project’s plan once', () => {
  const { hooks, state, update, announcePlans } = setUp()
  state.plansLoaded = false
  const tasks = Array.from({ length: 250 }, (_, n) => done(`t${n}`))
  // Nothing is recorded as processed while the plans are missing, so all 250 results are still
  // fresh afterwards.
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
  // Without plans a report is dropped rather than kept for later.
  state.plansLoaded = false
  hooks.onReport(done('t'), '/reports/t.md')
  expect(announcePlans).toHaveBeenCalledTimes(1)
})
