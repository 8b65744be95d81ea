/*
 * Tests how a page starts a task, by sending the request through the preload client and a test
 * message link to the registered handler. What lies behind the handler is stubbed, so most checks
 * look at what reaches `startTask` or at the error that the page gets. The reader of the skill
 * runtime facts is tested on its own, with stubs for each source.
 */
import { expect, it, vi } from 'vitest'
import { createIpcClient } from '../../preload/client.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { BackgroundTaskStartInput } from '../../shared/tasks/start-input.ts'
import { createMessageLink } from '../ipc/message-link.testing.ts'
import { taskRecord } from './records/task.testing.ts'
import { createSkillRuntimeReader, registerTaskStart, type SkillSelection } from './task-start.ts'

function setUp() {
  const { messages, connectPage } = createMessageLink()
  const client = createIpcClient(connectPage().endpoint)
  const startTask = vi.fn(async (_input: BackgroundTaskStartInput) => taskRecord('task-1'))
  // `tidy` can run and `ship` cannot, so a test picks the outcome by the id. Any other id is
  // unknown.
  const skills: Record<string, { version: string; status: string }> = {
    tidy: { version: '2', status: 'available-now' },
    ship: { version: '1', status: 'needs-sign-in' },
  }
  const attached = { paths: vi.fn((): string[] => []), clear: vi.fn() }
  registerTaskStart({
    messages,
    attached,
    readSkillRuntime: async () => ({}) as never,
    inspectSkillRuntime: async (facts) => facts,
    validatedSkillSelection: (value) => value as SkillSelection | undefined,
    skillById: (id) => skills[id],
    skillAvailability: ({ status }) => ({ status, nextStep: 'Sign in to GitHub first.' }),
    // A stale observation still names an owner, so a test would notice if that owner were passed
    // on.
    observedOwner: (id) => ({ token: id === 'new' ? 'current' : 'stale', owner: { pid: 4 } }),
    handoffWindow: async (app) => ({ ok: false, app, reason: 'no-window-here' }),
    startTask,
  })
  // The smallest start used here. When a test adds nothing that is kept, `startTask` must receive
  // exactly this.
  const base = { kind: 'agent-task', goal: 'g', projectPath: '' }
  const start = (input: object) =>
    client.invokeOp(IPC_DOMAIN.background, 'jarn:backgroundTasks:start', { ...base, ...input })
  return { start, startTask, base, attached }
}

const select = (id: string, version: string) => ({ skillSelection: { skills: [{ id, version }] } })

it('starts a task only with skills that are unchanged and can run', async () => {
  const { start, startTask } = setUp()
  await expect(start(select('tidy', '1'))).rejects.toThrow('This procedure changed.')
  // An unknown skill has no version to match, so it gives the same error as a changed one.
  await expect(start(select('gone', '1'))).rejects.toThrow('This procedure changed.')
  await expect(start(select('ship', '1'))).rejects.toThrow('Sign in to GitHub first.')
  expect(startTask).not.toHaveBeenCalled()
  expect(await start(select('tidy', '2'))).toMatchObject({ id: 'task-1' })
  // Neither the wrong version nor the absent sign-in matters here, because the skills of a
  // command-line agent are not checked.
  expect(await start({ provider: 'codex', ...select('ship', '9') })).toMatchObject({ id: 'task-1' })
})

// An observation that is no longer current is no error: the task starts with the application
// alone. The `observationId` itself is not passed on in any row.
it.each([
  [
    { app: 'Pages', front: 'Report', observationId: 'new' },
    { front: 'Report', observed: { pid: 4 } },
  ],
  [{ app: 'Pages', observationId: 'old' }, {}],
  [{ app: 'Pages', observationId: '' }, {}],
])('binds a task to a window that the page still sees: %j', async (window, bound) => {
  const { start, startTask, base } = setUp()
  await start({ window })
  expect(startTask).toHaveBeenCalledWith({ ...base, window: { app: 'Pages', ...bound } })
})

// Each row breaks one member, and the error must name it so that the page's request can be
// corrected.
it.each([
  [{ goal: 7 }, 'goal'],
  [{ provider: 'other' }, 'provider'],
  [{ deliver: { kind: 'service', service: 'google docs', display: 'Docs' } }, 'service'],
])('refuses the malformed start %j', async (input, member) => {
  const { start, startTask } = setUp()
  await expect(start(input)).rejects.toThrow(member)
  expect(startTask).not.toHaveBeenCalled()
})

it('names the attached files in the goal of a coding agent, which opens them itself', async () => {
  const { start, startTask, attached } = setUp()
  attached.paths.mockReturnValue(['/Users/ada/plan.pdf'])
  await start({ provider: 'codex', goal: 'implement the plan' })
  expect(startTask.mock.calls[0]![0]).toMatchObject({
    goal: 'implement the plan\n\nThe user attached these files: /Users/ada/plan.pdf',
  })
  // The files travel in the goal alone; as sources too, they would reach the agent twice.
  expect(startTask.mock.calls[0]![0].sources).toBeUndefined()
  expect(attached.clear).toHaveBeenCalledOnce()
})

// The extra members are removed without an error, so the task starts as if the page had not sent
// them.
it('drops what a page may not set', async () => {
  const { start, startTask, base } = setUp()
  await start({ crew: { crewId: 'x' }, budget: { maxCostUsd: 50 } })
  expect(startTask).toHaveBeenCalledWith(base)
})

it('reads the skill runtime facts even when the accounts are unreadable', async () => {
  let locked = false
  // `notion` is connected but needs a new sign-in, so it must be reported as missing.
  let connections = async () => [{ service: 'github' }, { service: 'notion', needsReauth: true }]
  const readSkillRuntime = createSkillRuntimeReader({
    auth: { getCurrentSession: async () => ({}) as never },
    power: { isLocked: () => locked },
    // Wrapped in a function so that the reader sees the new value of `connections` later in the
    // test. Passing the variable itself would keep the first one.
    readConnections: () => connections(),
    getPermissionState: () => ({ screenRecording: 'granted', accessibility: 'denied' }) as never,
    online: () => true,
    axBinaryPath: () => null,
    browserAvailable: () => true,
  })
  // The denied permission is absent from the list, and the null path of the helper turns into
  // false.
  expect(await readSkillRuntime()).toEqual({
    authenticated: true,
    online: true,
    desktopAvailable: true,
    connections: { github: 'connected', notion: 'missing' },
    permissions: ['screenRecording'],
    desktopControlAvailable: false,
    foregroundBrowserAvailable: true,
  })
  locked = true
  connections = async () => {
    throw new Error('unreadable')
  }
  // Unreadable accounts give an empty record, and the other facts are still reported.
  expect(await readSkillRuntime()).toMatchObject({ desktopAvailable: false, connections: {} })
})

it('gives a task the attached files, and keeps them when it did not start', async () => {
  const { start, startTask, base, attached } = setUp()
  attached.paths.mockReturnValue(['/Users/ada/notes.md'])
  // Fails only the first start, so the second one shows that the files were kept for it.
  startTask.mockRejectedValueOnce(new Error('The disk is full.'))
  await expect(start({})).rejects.toThrow('The disk is full.')
  // Clearing here would make the user attach the files again after a failure that was not theirs.
  expect(attached.clear).not.toHaveBeenCalled()
  await start({})
  expect(startTask).toHaveBeenLastCalledWith({
    ...base,
    sources: [{ path: '/Users/ada/notes.md', attached: true }],
  })
  expect(attached.clear).toHaveBeenCalledOnce()
})
