/*
 * Tests the hooks of one worker against real leases and rules, with stubs for the workspaces and
 * the views. The cases wrap fake tools or call the hooks directly, then read what came out in the
 * events, the leases and the list of shown terminals.
 */
import { expect, it, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import type { TaskResource } from '../../../shared/tasks/task.ts'
import { createSurfaceLeases } from '../../leases/surface-leases.ts'
import type { ToolCall, WorkerTool } from '../../tasks/contract/worker-tool.ts'
import type { CrewRuntimeEvent, CrewWorkerContext } from '../contract/worker-context.ts'
import { worker } from '../manager/crews.testing.ts'
import { crewRules } from '../rules/worker-rules.ts'
import { createCrewHooks } from './crew-hooks.ts'

/**
 * The run is a spy that ignores its input, so a test can check whether it was reached or give it
 * another behaviour.
 */
const toolOf = (output: string): WorkerTool => ({ isReadOnly: () => false, run: vi.fn(async () => output) })
const call = { signal: new AbortController().signal } as ToolCall

/**
 * Makes fresh leases, events and hooks for each test, so nothing carries over. The worker has all
 * three surfaces, is not the writer and starts in the user's browser.
 */
function setUp() {
  const events: CrewRuntimeEvent[] = []
  const leases = createSurfaceLeases()
  const shown: string[] = []
  const context: CrewWorkerContext = {
    link: {
      crewId: 'c',
      workerId: 'qa',
      label: 'QA',
      role: 'qa',
      surfaces: ['terminal', 'browser', 'simulator'],
    },
    taskId: 'task',
    holder: { taskId: 'task', label: 'QA' },
    artifactDir: '/crews/c/artifacts/qa',
    workspacePath: '/copy',
    writer: false,
    initialBrowserMode: 'user',
    onEvent: (event) => void events.push(event),
  }
  const hooks = createCrewHooks(context, {
    leases,
    rules: crewRules,
    workspaces: { listArtifacts: () => ['report.md'] } as never,
    workspace: {} as never,
    artifactsRoot: '/crews/c/artifacts',
    spec: worker('qa'),
    // These views report one unshown line whatever they are given, which lets a test see that the
    // report is sent.
    createViews: () => ({
      notShown: ['No free tile.'],
      terminalStarted: async ({ title }) => void shown.push(title),
      simulatorStarted: async () => {},
      close: async () => {},
    }),
  })
  return { hooks, events, leases, shown }
}

it('tells the crew once that a worker browses in Jarn’s own browser', async () => {
  const { hooks, events, leases } = setUp()
  const own = toolOf('read')
  const { browser } = hooks.ownTools({ browser: own }, { list: () => [], outputOf: () => '' })
  // Choosing the user's browser changes nothing, so no event may follow.
  hooks.browser.onChoice({ mode: 'user', app: 'Safari' })
  expect([hooks.turn().browserMode, events]).toEqual(['user', []])
  // The first round switches the mode to headless, and the second finds it switched and returns
  // early, which leaves one event.
  for (let time = 0; time < 2; time++)
    hooks.browser.onChoice({ mode: 'jarn', app: 'Safari', fallbackReason: 'js-off', detail: 'Off.' })
  expect(events).toEqual([
    {
      kind: 'browser',
      mode: 'headless',
      fallbackReason: 'js-off',
      detail: "Off.; working in Jarn's own browser, which keeps its sign-ins",
    },
  ])
  expect(hooks.turn().browserMode).toBe('headless')
  // Another task takes this worker's browser key first. The tool asks for that lease only because
  // the mode is headless by now.
  leases.acquire('browser:task', { taskId: 'other', label: 'Docs' })
  await expect(browser!.run({}, call)).rejects.toThrow('That browser is in use by Docs.')
  expect(events.at(-1)).toEqual({ kind: 'skipped', step: 'That browser is in use by Docs.' })
})

it('shows the terminal that still runs, also after a pause', async () => {
  const { hooks, events, leases, shown } = setUp()
  const server: TaskResource = { id: '1', kind: 'process', title: 'npm start', status: 'running' }
  const surfaces = { list: () => [server], outputOf: () => '' }
  // The tool answers with the server as JSON, and the hook reads its id, 1, to build the key
  // terminal:task:1.
  const { terminal } = hooks.ownTools({ terminal: toolOf(JSON.stringify(server)) }, surfaces)
  await terminal!.run({ action: 'start' }, call)
  expect(shown).toEqual(['npm start'])
  expect(leases.list().map(({ key }) => key)).toEqual(['terminal:task:1'])
  // Each hide and each show raises the generation by one, so the first show waits at 2 and finds 4
  // when it goes on. Only the second show opens the terminal, which makes two titles in all and
  // not three.
  hooks.hideViews()
  hooks.showViews()
  hooks.hideViews()
  hooks.showViews()
  await soon(() => shown).toEqual(['npm start', 'npm start'])
  await soon(() => events).toContainEqual({ kind: 'not-shown', lines: ['No free tile.'] })
  hooks.end()
  expect(leases.list()).toEqual([])
})

it('makes no simulated iPhone while another worker has one', async () => {
  const { hooks, events, leases } = setUp()
  const phone: TaskResource = { id: 'ID', kind: 'simulator', title: 'iPhone', status: 'running' }
  const listed: TaskResource[] = []
  const own = toolOf('{}')
  // The device joins the list only while the tool runs, because the hook looks for a new device
  // after the run.
  const start = async () => {
    listed.push(phone)
    return '{}'
  }
  const { simulator } = hooks.ownTools({ simulator: own }, { list: () => listed, outputOf: () => '' })
  const build = { taskId: 'other', label: 'Build' }
  // The other task holds a different device, yet that is enough to refuse this start before the
  // tool is reached.
  leases.acquire('simulator:OTHER', build)
  await expect(simulator!.run({ action: 'start' }, call)).rejects.toThrow('in use by Build')
  expect(own.run).not.toHaveBeenCalled()
  expect(events).toMatchObject([{ kind: 'skipped' }])
  leases.releaseTask('other')
  vi.mocked(own.run).mockImplementation(start)
  await simulator!.run({ action: 'start' }, call)
  // The pending key is gone and only the key of the device is left.
  expect(leases.list().map(({ key }) => key)).toEqual(['simulator:ID'])
  // The device still runs, so its lease must stay. Once it is listed as stopped, the same call
  // frees it.
  hooks.surfacesChanged()
  expect(leases.list()).toHaveLength(1)
  listed[0] = { ...phone, status: 'stopped' }
  hooks.surfacesChanged()
  expect(leases.list()).toEqual([])
})

it('refuses what is not the worker’s to do, and lists it with its result', () => {
  const { hooks, events } = setUp()
  expect(() => hooks.gate('write_file', { path: 'src/app.ts' })).toThrow('own artifact folder')
  expect(events).toMatchObject([{ kind: 'skipped' }])
  // The refused step is also kept for the result, next to the artifacts from the stub.
  expect(hooks.resultData()).toMatchObject({
    workerId: 'qa',
    artifacts: ['report.md'],
    skipped: [expect.any(String)],
  })
})
