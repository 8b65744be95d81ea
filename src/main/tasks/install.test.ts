/*
 * Tests the installed task area from the outside, through the messages that a page sends. `setUp`
 * joins a fake window, a lifecycle, the mailbox and the tasks over one message link, starts the
 * areas and keeps the latest task list that the page receives. The test then follows one task from
 * its start through a question and the user's answer to its result.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { serviceForTests } from '../../../practice/service/service.testing.ts'
import { DEFAULT_SETTINGS } from '../../../practice/service/settings.ts'
import { soon } from '../../../tests/soon.testing.ts'
import { createIpcClient } from '../../preload/client.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { MAILBOX_IPC } from '../../shared/ipc/mailbox.ts'
import type { BackgroundTask } from '../../shared/tasks/task.ts'
import { createMessageLink } from '../ipc/message-link.testing.ts'
import { fakeWindow } from '../lifecycle/application.testing.ts'
import { createLifecycle } from '../lifecycle/lifecycle.ts'
import { installMailbox } from '../mailbox/install.ts'
import { installTasks } from './install.ts'
import { plainGoals, runtimeDeps, scratchFolder } from './runtime/runtime.testing.ts'

const { background } = IPC_DOMAIN
const service = serviceForTests()
beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue())
afterEach(() => vi.restoreAllMocks())

async function setUp() {
  // Main process and pages must share this one link, or no call or update would arrive.
  const link = createMessageLink()
  const character = fakeWindow({ link })
  const lifecycle = createLifecycle(scratchFolder())
  // Stands in for running commands: `ls` gives "ran ls", which the summary is later searched for.
  const { policy, ...runtime } = runtimeDeps((line) => ({ output: `ran ${line}`, exitCode: 0 }))
  // Holds only what this test needs. One with sources would also need `path`, which the copying of
  // files uses.
  const platform = { messages: link.messages, os: { name: 'linux', homeFolder: '/' } as never }
  // Must come before the tasks, which take the mailbox as a dependency and add their route to it.
  const mailbox = installMailbox({
    platform,
    lifecycle,
    surfaces: { getCharacterWindow: () => character.window },
  })
  installTasks({
    platform,
    lifecycle,
    storage: { sealed: {} as never },
    backend: {
      access: {
        supabaseUrl: `http://127.0.0.1:${service.port}`,
        supabaseAnonKey: DEFAULT_SETTINGS.publicKey,
        getAccessToken: service.token,
      },
    },
    memory: { scope: async () => null, retrieve: async () => [] },
    mailbox,
    commandPolicy: { ...policy, classifyText: () => ({ verdict: 'allow' }) } as never,
    toolchain: {
      primeLoginPath: async () => {},
      probeToolchain: async () => ({ tools: {}, path: [] }),
    } as never,
    blockedFolders: { assertNotBlocked() {}, isBlockedPath: () => false },
    parts: {
      runtime,
      // The tool passes its command on to the `run` that it is given, with the signal, so a call
      // still goes through the manager's own way of running commands.
      createTools: ({ run }) => ({
        run_command: {
          isReadOnly: () => false,
          run: ({ command, args }, { signal }) => run(String(command), args as string[], { signal }),
        },
      }),
      places: plainGoals.places,
      // Hides nothing, so texts reach the assertions unchanged.
      projectSecrets: () => (text) => text,
      searchWeb: async ({ query }) => `found ${query}`,
      spokenOutcomeOf: (summary) => summary,
      commandSteps: {} as never,
      // Called by the clean-up at the end of the test. There are no real processes to end.
      killAll: () => 0,
    },
    neighbours: {
      start: {
        readSkillRuntime: async () => ({}) as never,
        inspectSkillRuntime: async () => ({}),
        validatedSkillSelection: () => undefined,
        skillById: () => undefined,
        skillAvailability: () => ({ status: '', nextStep: '' }),
        observedOwner: () => null,
        handoffWindow: async (app) => ({ ok: true, app }),
        attached: { paths: () => [], clear() {} },
      },
      updates: {
        getCharacterWindow: () => character.window,
        getIslandWindow: () => null,
        characterListens: () => true,
        isGuideActive: () => false,
        userIdle: () => ({ source: 'none', idleMs: -1 }),
        isLocked: () => false,
        publishOperations() {},
        followInPip() {},
        getJobStore: () => null,
        userModel: { onBackgroundTasks: async () => {}, onJobs: async () => {} },
        getPlans: () => null,
        announcePlans() {},
        projectRootOf: (path) => path,
      },
      onCharacterListening() {},
    },
  })
  // The operations of the tasks are registered only when the areas start, so a page's call before
  // this would find no handler.
  await lifecycle.startAreas()
  const client = createIpcClient(character.endpoint)
  // Each update replaces the whole list. `task()` takes its last entry, which is enough because
  // the test starts a single task.
  let latest: readonly BackgroundTask[] = []
  client.onDomainEvent(background, 'jarn:backgroundTasks:update', (tasks) => {
    latest = tasks
  })
  return { client, link, lifecycle, task: () => latest.at(-1) }
}

it('runs what a page starts, asks it, and goes on with its answer', async () => {
  const { client, link, lifecycle, task } = await setUp()
  const goal = 'run npm publish, then run ls'
  const input = { kind: 'agent-task', goal, projectPath: scratchFolder() }
  const { id } = await client.invokeOp(background, 'jarn:backgroundTasks:start', input)
  // The status arrives with a later update, not with the answer to the start, so the test has to
  // wait for it.
  await soon(() => task()?.status).toBe('waiting_for_input')
  expect(task()!.question).toContain('`npm publish`')
  // The part before the colon names the mailbox route that the tasks registered, and the rest is
  // the task's id.
  expect(await client.invokeOp(background, MAILBOX_IPC.answer, `background:${id}`, 'yes')).toMatchObject({
    delivered: true,
  })
  await soon(() => task()?.status).toBe('completed')
  // The goal's second command has run, so the task went on after the answer rather than ending
  // there.
  expect(task()!.summary).toContain('ran ls')

  // A page of another kind shares the link but may not control tasks. The call must fail even with
  // a valid id.
  const other = createIpcClient(link.connectPage('sketch').endpoint)
  await expect(other.invokeOp(background, 'jarn:backgroundTasks:control', id, 'apply')).rejects.toThrow(
    'may not call',
  )
  // Disposes the manager, as quitting the application would.
  lifecycle.runCleanUp('will-quit')
})
