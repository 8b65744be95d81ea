/*
 * Tests the task manager through its public methods and checks the records, the worker requests
 * and the files that result. The setUp function builds a manager on a scratch folder with a
 * scripted worker: a test queues replies under a goal, and every turn for that goal takes the next
 * one. A restart is played by calling setUp again with the same folder, so the second manager
 * loads what the first one left. Tasks run in the background, so tests wait with reaches or soon
 * before they look at a result.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import type {
  WorkerBlock,
  WorkerTurnRequest,
  WorkerTurnResponse,
} from '../../../shared/backend/protocol/worker-turn.ts'
import type { MailboxMessage, MailboxPost } from '../../../shared/mailbox/messages.ts'
import type { RetrievedMemory } from '../../../shared/memory/retrieval.ts'
import type { BackgroundTaskStartInput } from '../../../shared/tasks/start-input.ts'
import type { ConnectedServices } from '../contract/connected-services.ts'
import { createCollectedValues } from '../inputs/collected-values.ts'
import { ChangesThereError, NothingAppliedError, WorkspaceConflictError } from '../project-copy/refusals.ts'
import { createRedact } from '../redact.ts'
import { plainGoals, runtimeDeps, scratchFolder } from '../runtime/runtime.testing.ts'
import type { TaskManagerDeps } from './deps.ts'
import { createTaskManager } from './task-manager.ts'

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
})
// Also removes the spies that single tests put on the workspace functions.
afterEach(() => vi.restoreAllMocks())

/**
 * A plain list of blocks is a reply without a verdict. The object form lets a worker say how it
 * went and what it left undone.
 */
type Told = WorkerBlock[] | Pick<WorkerTurnResponse, 'content' | 'success' | 'left'>
/**
 * A function runs only when its turn comes, so it can change the surroundings in the middle of a
 * task, throw, or stay pending to keep the task running.
 */
type Reply = WorkerBlock[] | ((request: WorkerTurnRequest) => Told | Promise<Told>)
const say = (text: string): WorkerBlock[] => [{ type: 'text', text }]
/**
 * The counter gives each call its own id, even if the same tool is called twice, because a tool
 * result is matched to its call by id.
 */
const call = (name: string, input: object = {}): WorkerBlock[] => [
  { type: 'tool_use', id: `${name}-${nextId++}`, name, input },
]
let nextId = 1

const allow = { verdict: 'allow', reason: '', command: '' } as const

/** With `isStuck` no command ever ends. Tests and builds end with `exitCode`. */
function setUp({
  isStuck = false,
  exitCode = 0,
  hasChanges = true,
  folder = scratchFolder(),
  connected = undefined as ConnectedServices | undefined,
  /** How the task's browser ended. */
  browserEnds = [] as string[],
  account = { id: 'me' },
  memory = { scope: async () => account.id, retrieve: async () => [] } as TaskManagerDeps['memory'],
  fileReport = undefined as TaskManagerDeps['fileReport'],
} = {}) {
  /** The replies of each goal's worker. */
  const replies: Record<string, Reply[]> = {}
  const requests: WorkerTurnRequest[] = []
  const posts: MailboxPost[] = []
  const results: [string, string | undefined][] = []
  const started: string[] = []
  // The policy is taken out so that its text check can be replaced below. A stuck command returns
  // a promise that doesn't settle, which keeps it running until something cuts it off.
  const { policy, ...runtime } = runtimeDeps(
    (line) => (isStuck ? new Promise(() => {}) : { output: `ran ${line}`, exitCode }),
    started,
  )
  // Decides whether finished work has something to apply, and with it whether a task can end as
  // proposed.
  runtime.copies.workspaceHasChanges = async () => hasChanges
  // Stands in for the worker's browser and notes which of the two endings it got: suspended, which
  // leaves it to the user, or closed.
  runtime.createResources = () => [
    {
      tools: {},
      list: () => [],
      control: async () => ({}),
      suspend: async () => void browserEnds.push('left to the user'),
      close: async () => void browserEnds.push('closed'),
      closeNow() {},
    },
  ]
  const deps: TaskManagerDeps = {
    folder: join(folder, 'tasks'),
    historyPath: join(folder, 'history.json'),
    runtime,
    policy: { ...policy, classifyText: () => allow },
    async turn(request, signal) {
      // The clone keeps the messages as they were at this turn. Without it, messages added later
      // could show up in earlier requests.
      requests.push(structuredClone(request))
      // Takes replies in order. When the queue is empty or the goal has none, the worker reports
      // success, so a task without a script completes after one turn.
      const reply = replies[request.goal]?.shift() ?? say('Done: it works.')
      const told = typeof reply === 'function' ? await reply(request) : reply
      // Checked after the wait, so a turn that was stopped while its reply was pending fails
      // instead of delivering the reply.
      signal.throwIfAborted()
      // Every turn costs exactly 1, so the cost of a task equals its number of turns. The tests of
      // usage and budget count on that.
      return {
        ...(Array.isArray(told) ? { content: told } : told),
        stopReason: '',
        model: 'claude-x',
        usage: { inputTokens: 1, outputTokens: 1, costUsd: 1 },
      }
    },
    createTools: ({ run, root }) => ({
      run_command: {
        isReadOnly: () => false,
        run: ({ command, args }, { signal }) => run(String(command), (args as string[]) ?? [], { signal }),
      },
      write_file: {
        isReadOnly: () => false,
        async run({ path, content }) {
          // The root is the folder that the manager gives the worker, not the project path of the
          // test. The first test relies on this to show that the project stays untouched.
          writeFileSync(join(root, String(path)), String(content))
          return 'Written.'
        },
      },
    }),
    ...plainGoals,
    assertNotBlocked() {},
    connectedServices: async () => connected,
    mailbox: {
      post(message) {
        posts.push(message)
        return message as MailboxMessage
      },
      closeTask(id, result) {
        results.push([id, result])
        return {} as MailboxMessage
      },
    },
    memory,
    ...(fileReport && { fileReport }),
    // Read from the object at each call, so a test can change the signed-in account while a task
    // runs.
    accountId: () => account.id,
    environmentNote: async () => '',
    projectSecrets: () => (text) => text,
    redact: createRedact({ DEPLOY_TOKEN: 'hunter22' }),
    // The query 'slow' gets no answer, which holds a search open for as long as a test needs it.
    searchWeb: ({ query }) =>
      query === 'slow'
        ? new Promise(() => {})
        : Promise.resolve(`[1] About ${query}\nURL: https://a.example/1`),
    spokenOutcomeOf: (summary) => summary,
    values: createCollectedValues(),
    stepRunner: {} as never,
  }
  const manager = createTaskManager(deps)
  // A task that still runs would renew its timer during a later file.
  onTestFinished(() => manager.dispose())
  // Reads the history in the folder. In a second setUp on the same folder, this is the step that
  // plays the restart.
  manager.load()
  // The folder has to exist, because newTask refuses a project path that it can't find.
  const project = (name = 'shop') => {
    const path = join(folder, 'projects', name)
    mkdirSync(path, { recursive: true })
    return path
  }
  // Each goal gets its own project folder by default, such as Fix-the-test for 'Fix the test'.
  // Tasks in one folder wait for each other, so tests of the queue pass a shared path.
  const start = (goal: string, input: Partial<BackgroundTaskStartInput> = {}) =>
    manager.start({ kind: 'agent-task', goal, projectPath: project(goal.replace(/\W+/g, '-')), ...input })
  // Looks the record up in the list again at each call, so that a check after a wait sees the
  // current one.
  const get = (id: string) => manager.list().find((task) => task.id === id)!
  const reaches = (id: string, status: string) => soon.passes(() => expect(get(id)).toMatchObject({ status }))
  const { copies } = runtime
  return { manager, replies, requests, posts, results, started, start, get, reaches, project, folder, copies }
}

it('works in a private copy, and changes the project only when the user applies the result', async () => {
  const { manager, replies, start, reaches, get, results } = setUp()
  // Two turns, one for the tool call and one for the closing text, which is why the usage below is
  // 2.
  replies['Fix the test'] = [call('write_file', { path: 'a.txt', content: 'fixed' }), say('Fixed a.txt.')]
  const { id, projectPath } = await start('Fix the test')
  await reaches(id, 'completed')
  expect(get(id)).toMatchObject({
    outcome: 'proposed',
    summary: 'Fixed a.txt.',
    workspaceChanges: true,
    usage: { costUsd: 2 },
    steps: [{ label: 'Write a.txt', status: 'completed', output: 'Written.' }],
  })
  expect(results).toEqual([[`background:${id}`, 'Fixed a.txt.']])
  // A function, since the same file is read before and after the change. At first the read throws,
  // because the file exists only in the copy.
  const file = () => readFileSync(join(projectPath, 'a.txt'), 'utf8')
  expect(file).toThrow()
  await manager.control(id, 'apply', {})
  expect([file(), get(id).outcome]).toEqual(['fixed', 'applied'])
  await manager.control(id, 'verify', {})
  expect(get(id).outcome).toBe('verified')
})

it('changes the project once when the user applies or undoes a result twice at the same time', async () => {
  const { manager, start, reaches, copies } = setUp()
  const { id } = await start('Add a row')
  await reaches(id, 'completed')
  // The order matters: there must be an applied result before it can be undone.
  for (const [action, change] of [
    ['apply', 'applyBackgroundWorkspace'],
    ['undo', 'undoBackgroundWorkspace'],
  ] as const) {
    // The spy still calls the real function, so the state changes and the calls can be counted.
    const changed = vi.spyOn(copies, change)
    const applied = action === 'apply'
    // Both calls begin before either ends. The second must share the outcome of the first: both
    // see applied as true after apply, and as false after undo.
    expect(await Promise.all([1, 2].map(() => manager.control(id, action, {})))).toMatchObject([
      { applied },
      { applied },
    ])
    expect(changed).toHaveBeenCalledOnce()
  }
})

it('waits no more with changes that the project has already, and still does after a clash', async () => {
  const { manager, start, reaches, get, copies } = setUp()
  const { id } = await start('Add a row')
  await reaches(id, 'completed')
  const applying = vi.spyOn(copies, 'applyBackgroundWorkspace')
  const clash = new WorkspaceConflictError([{ path: 'a.txt', yours: 'mine', task: 'task' }])
  // A clash and a full disk leave the changes waiting. If the project has them already, nothing is
  // left to apply, and the conflict of the first round has to go too.
  for (const [error, expected] of [
    [clash, { workspaceChanges: true, applyConflict: { files: clash.files } }],
    [new NothingAppliedError('Not applied: the disk is full.'), { workspaceChanges: true }],
    [new ChangesThereError(), { workspaceChanges: false, applyConflict: undefined }],
  ] as const) {
    applying.mockRejectedValueOnce(error)
    await expect(manager.control(id, 'apply', {})).rejects.toThrow(error.message)
    // toMatchObject doesn't accept a missing key where undefined is expected, so the key is filled
    // in before the record is spread over it.
    expect({ applyConflict: undefined, ...get(id) }).toMatchObject(expected)
    expect(get(id).applied).toBeFalsy()
  }
})

it('applies finished work after a restart whose state file is damaged', async () => {
  const first = setUp()
  first.replies['Fix the test'] = [call('write_file', { path: 'a.txt', content: 'fixed' }), say('Fixed.')]
  const { id, projectPath } = await first.start('Fix the test')
  await first.reaches(id, 'completed')
  first.manager.dispose()
  // Cut-off JSON can't be parsed, so the state of the task is lost. What remains is the history
  // record, from which resultOf rebuilds the location of the copy.
  writeFileSync(join(first.folder, 'tasks', id, 'state.json'), '{"works')

  const second = setUp({ folder: first.folder })
  await second.manager.control(id, 'apply', {})
  expect(readFileSync(join(projectPath, 'a.txt'), 'utf8')).toBe('fixed')
})

it('names the model of a task that runs in the cloud', async () => {
  const { manager, replies, start, reaches, get } = setUp()
  // The note has to arrive while the task runs, so the reply itself makes it, with the task id
  // from the request.
  replies['Fix the test'] = [
    ({ taskId }) => {
      manager.noteRunner(taskId, 'managed')
      return say('Done.')
    },
  ]
  const tasks = [await start('Fix the test'), await start('Fix the page')]
  for (const { id } of tasks) await reaches(id, 'completed')
  // Both turns report the same model, but only the task that was noted as managed shows it.
  expect(tasks.map(({ id }) => get(id).model)).toEqual(['claude-x', undefined])
})

it('asks before a command that needs a yes, and runs it once, also after a restart', async () => {
  const first = setUp()
  // The same call is used before and after the restart, so the yes has to cover exactly the
  // command that was held.
  const publish = call('run_command', { command: 'npm', args: ['publish', '--token=hunter22'] })
  first.replies.Release = [publish]
  const { id } = await first.start('Release')
  await first.reaches(id, 'waiting_for_input')
  expect(first.get(id).heldCommand?.command).toBe('npm publish --token=[redacted]')
  expect(first.posts).toMatchObject([
    { taskId: `background:${id}`, text: expect.stringContaining('Reply yes') },
  ])
  expect(JSON.stringify(first.posts)).not.toContain('hunter22')
  // The status can be visible while the manager is still busy with the task. Disposing of it only
  // after that makes this an orderly quit and not a crash.
  await soon(() => first.manager.busy([id])).toBe(false)
  first.manager.dispose()

  const second = setUp({ folder: first.folder })
  expect(second.get(id)).toMatchObject({ status: 'waiting_for_input', execution: { recoverable: true } })
  second.replies.Release = [publish, say('Published.')]
  await second.manager.answer(id, 'yes')
  await second.reaches(id, 'completed')
  // Redaction applies to what is shown and posted. The command itself must run with its real
  // argument, and only once although both managers were offered it.
  expect(second.started).toEqual(['npm publish --token=hunter22'])
  expect(second.get(id).heldCommand).toBeUndefined()
})

it('goes on with the answer of a later ask, and notes that ask', async () => {
  const { start, replies, requests, reaches, get, manager } = setUp()
  replies.Export = [call('ask_user', { question: 'Should it be a PDF or a CSV file?' }), say('Exported.')]
  const { id } = await start('Export', { askId: 'a1' })
  await reaches(id, 'waiting_for_input')
  // The third argument is the ask that brought the answer. Only this later ask is listed as
  // joined, not the one that started the task.
  await manager.answer(id, 'pdf', 'a2')
  await reaches(id, 'completed')
  expect(JSON.stringify(requests.at(-1)!.messages)).toContain('pdf')
  expect(get(id).joinedAskIds).toEqual(['a2'])
})

it('runs tasks side by side, but never two in one folder', async () => {
  const { start, project, reaches, get, replies } = setUp()
  let finish = () => {}
  // The finish function is set only when the worker's turn begins. Calling it earlier would do
  // nothing and leave the task running.
  replies.One = [() => new Promise((resolve) => (finish = () => resolve(say('Done.'))))]
  const one = await start('One', { projectPath: project('shop') })
  // A folder inside the other project counts as the same place, since two tasks could otherwise
  // change the same files.
  const inside = await start('Two', { projectPath: project('shop/web') })
  const elsewhere = await start('Three')
  await reaches(elsewhere.id, 'completed')
  expect([get(one.id).status, get(inside.id).status]).toEqual(['running', 'queued'])
  finish()
  await reaches(inside.id, 'completed')
})

it('adds a repeated or continuing request to the running task, unless that would lose what comes with it', async () => {
  const { start, project, replies, requests, reaches } = setUp()
  let finish = () => {}
  replies['Fix the login page'] = [() => new Promise((resolve) => (finish = () => resolve(say('Done.'))))]
  const projectPath = project()
  const first = await start('Fix the login page', { projectPath, askId: 'a1' })
  // The goal differs a little but still counts as the same, and it comes within the two minutes
  // that a repeated request has.
  const again = await start('fix the login page, and its title', { projectPath, askId: 'a2' })
  expect(again).toMatchObject({ id: first.id, joinedFollowUp: true, joinedAskIds: ['a2'] })
  const sources = [{ path: '/notes.md' }]
  // This goal has nothing in common with the first one. It joins only because the request says
  // that it continues something.
  const further = await start('Make it blue instead', { projectPath, continues: true })
  expect(further).toMatchObject({ id: first.id, joinedFollowUp: true })
  // No task works in this folder, so there is nothing to continue, and the start is refused
  // instead of becoming a new task.
  await expect(start('Make it blue', { projectPath: project('idle'), continues: true })).rejects.toThrow(
    'busy',
  )
  // The running task has no sources, so joining would drop the ones given here. A separate task
  // starts and waits for the folder.
  expect((await start('Fix the login page', { projectPath, sources })).id).not.toBe(first.id)
  // Waits for the first turn, without which finish has no effect. The count also shows that the
  // joined requests started no work of their own.
  await soon(() => requests).toHaveLength(1)
  finish()
  await reaches(first.id, 'completed')
  // The text is searched in its JSON form, in which a line break is a backslash and an n.
  expect(JSON.stringify(requests[0]!.messages)).toContain('instructions:\\nfix the login page, and its title')
})

it('goes on with finished work in its own copy, until its changes are applied', async () => {
  const { start, project, replies, requests, reaches, get, manager } = setUp()
  const projectPath = project()
  replies['Speed up the search'] = [say('The search has an index.'), say('The old search is back.')]
  const first = await start('Speed up the search', { projectPath })
  await reaches(first.id, 'completed')
  const wish = { projectPath, continues: true } as const
  const again = await start('Not like that, the old one was faster', wish)
  expect(again).toMatchObject({ id: first.id, joinedFollowUp: true })
  // Waits for the summary because the status is no help: it was already completed after the first
  // round.
  await soon(() => get(first.id).summary).toBe('The old search is back.')
  const told = JSON.stringify(requests.at(-1)!.messages)
  // The pattern also fixes the order: the worker sees its earlier answer first and the new wish
  // after it.
  expect(told).toMatch(/The search has an index.*instructions:\\nNot like that, the old one was faster/)
  await reaches(first.id, 'completed')
  await soon(() => manager.busy([first.id])).toBe(false)
  await manager.control(first.id, 'apply', {})
  // Once applied, the work no longer waits in its own copy, so the same request that joined before
  // finds nothing.
  await expect(start('Make it blue', wish)).rejects.toThrow('busy')
})

it('goes on with the finished work whose changes the user has looked at last, and keeps the time of its end', async () => {
  const { start, project, reaches, get, manager } = setUp()
  const projectPath = project()
  const ended = []
  for (const goal of ['Write one', 'Sort the list', 'Fix the page']) {
    const { id } = await start(goal, { projectPath })
    await reaches(id, 'completed')
    // All three tasks share a folder, and each has to be fully over before its record is kept for
    // comparison.
    await soon(() => manager.busy([id])).toBe(false)
    ended.push(get(id))
  }
  const [one, , cleared] = ended
  manager.dismiss(cleared!.id)
  await manager.control(one!.id, 'review', {})
  // Noted after the review of the first task, so the dismissed one was looked at last. It would be
  // chosen if its dismissal didn't rule it out.
  manager.noteReview([cleared!.id])
  // ISO times compare as text. Equal values are allowed because both reviews can fall in the same
  // millisecond.
  expect(get(cleared!.id).reviewedAt! >= get(one!.id).reviewedAt!).toBe(true)
  // Looking at a result or dismissing it must not move the time of its end.
  expect([one!.id, cleared!.id].map((id) => get(id).updatedAt)).toEqual([one!.updatedAt, cleared!.updatedAt])
  const again = await start('Not two, write three', { projectPath, continues: true })
  // The second task ended later than this one, but nobody looked at its changes, so the reviewed
  // one goes first.
  expect(again.id).toBe(one!.id)
})

it('tells a worker that goes on after a clash both versions, which it may not search for', async () => {
  const { manager, replies, requests, start, reaches, get, copies } = setUp()
  const yours = 'Our secret discount for the Lyon branch is seven percent until the end of May'
  // The first reply ends the first run. The other two belong to the continuation after the clash.
  replies['Fix the price'] = [say('Fixed.'), call('web_search', { query: yours }), say('Both are in.')]
  const { id, projectPath } = await start('Fix the price')
  await reaches(id, 'completed')
  await soon(() => manager.busy([id])).toBe(false)
  // The clash carries the user's own text, which the manager must hand to the worker but keep out
  // of a web search.
  const clash = new WorkspaceConflictError([{ path: 'a.txt', yours, task: 'No discount' }])
  vi.spyOn(copies, 'applyBackgroundWorkspace').mockRejectedValueOnce(clash)
  await expect(manager.control(id, 'apply', {})).rejects.toThrow('the same lines')

  await start('Keep both', { projectPath, continues: true })
  // Continuing takes up the conflict, so the record stops showing it at once, before the worker
  // has answered.
  expect(get(id).applyConflict).toBeUndefined()
  await soon(() => get(id).summary).toBe('Both are in.')
  expect(get(id).workspaceBase).toBe('later')
  const told = JSON.stringify(requests.at(-1)!.messages)
  // Both versions come before the user's wish, so that 'Keep both' has something to refer to.
  expect(told).toMatch(/a\.txt\\nThe user's version:\\nOur secret discount.*No discount.*Keep both/)
  expect(told).toContain('Not searched: the query holds text that was read')
})

it('asks for a check of the command that a crash cut off, and goes on after it', async () => {
  const first = setUp({ isStuck: true })
  first.replies.Migrate = [call('run_command', { command: 'migrate', args: ['up'] })]
  const { id } = await first.start('Migrate')
  // A listed resource shows that the command has really started. A crash before that would leave
  // nothing to check.
  await soon.passes(() => expect(first.get(id).resources).toHaveLength(1))
  // The first manager is never disposed, as after a crash.

  const second = setUp({ folder: first.folder })
  // Nobody can tell whether the command took effect before the crash. The task therefore pauses as
  // uncertain and names the call, and isn't run again by itself.
  expect(second.get(id)).toMatchObject({
    status: 'paused',
    outcome: 'uncertain',
    recovery: { required: true, calls: [{ label: 'run_command migrate up' }] },
  })
  await expect(second.manager.control(id, 'resume', {})).rejects.toThrow('mark it as checked')
  // Marks the call as checked by the user. Only after this does the resume that was refused above
  // go through.
  await second.manager.control(id, 'reconcile', {})
  expect(second.get(id).outcome).toBe('partial')
  await second.manager.control(id, 'resume', {})
  await second.reaches(id, 'completed')
  // The worker has to learn that its command was cut off, or it could take the missing result for
  // a success.
  expect(JSON.stringify(second.requests[0]!.messages)).toContain('Interrupted: Jarn stopped')
  expect(second.get(id).recovery).toBeUndefined()
})

it('shows the searches of the web with their results, and ends those that a pause cut off', async () => {
  const { manager, replies, start, get } = setUp()
  replies.Research = [call('web_search', { query: 'llamas' }), call('web_search', { query: 'slow' })]
  const { id } = await start('Research')
  // The first search is finished and the second hangs, so both states can be checked in one
  // record.
  await soon.passes(() => expect(get(id).searches?.[1]?.status).toBe('searching'))
  expect(get(id).searches?.[0]).toMatchObject({
    query: 'llamas',
    status: 'completed',
    results: [{ title: 'About llamas', url: 'https://a.example/1' }],
  })
  await manager.control(id, 'pause', {})
  // The search promise is still pending, so the pause itself must end the entry. Otherwise it
  // would be shown as searching for good.
  await soon.passes(() => expect(get(id).searches?.[1]?.status).toBe('canceled'))
})

it('shows after a crash during an apply what the project holds', async () => {
  const first = setUp()
  const { id } = await first.start('Fix')
  await first.reaches(id, 'completed')
  first.manager.dispose()
  const history = join(first.folder, 'history.json')
  const [record] = JSON.parse(readFileSync(history, 'utf8'))
  // Writes the mark of a change in progress into the record, as if the application had ended in
  // the middle of an apply.
  writeFileSync(history, JSON.stringify([{ ...record, changing: 'apply' }]))

  const second = setUp({ folder: first.folder })
  // After the load, the mark has to be settled without any action of the user: the record says
  // what the project holds, and the mark is gone.
  await soon.passes(() => expect(second.get(id)).toMatchObject({ applied: true, applyNote: 'Settled.' }))
  expect(second.get(id).changing).toBeUndefined()
})

it('asks again for a sign-in whose window closed when Jarn was quit', async () => {
  const first = setUp()
  first.replies.Book = [call('ask_user', { question: 'Please sign in.' })]
  const { id } = await first.start('Book')
  await first.reaches(id, 'waiting_for_input')
  first.manager.dispose()
  const history = join(first.folder, 'history.json')
  const [record] = JSON.parse(readFileSync(history, 'utf8'))
  // The record now claims that a sign-in page is showing, although its window didn't outlive the
  // first manager.
  const signIn = { state: 'showing', host: 'a.example' }
  writeFileSync(history, JSON.stringify([{ ...record, signIn }]))

  const second = setUp({ folder: first.folder })
  // The old question would point to a window that is gone, so the task keeps waiting but with a
  // question that offers to open the page again.
  expect(second.get(id)).toMatchObject({
    status: 'waiting_for_input',
    question: expect.stringContaining('open the page again'),
  })
  expect(second.get(id).signIn).toBeUndefined()
  await second.manager.answer(id, 'yes')
  await second.reaches(id, 'completed')
})

it('pauses at once, keeps its place, and is told of the command that was cut off', async () => {
  const { manager, replies, start, reaches, get, requests } = setUp({ isStuck: true })
  replies.Build = [call('run_command', { command: 'make' })]
  const { id } = await start('Build')
  await soon.passes(() => expect(get(id).resources).toHaveLength(1))
  await manager.control(id, 'pause', {})
  // The record says paused as soon as control returns, while the work behind it may take a little
  // longer to stop, hence the wait below.
  expect(get(id)).toMatchObject({ status: 'paused', summary: 'Paused' })
  await soon(() => manager.busy([id])).toBe(false)
  await manager.control(id, 'message', { text: 'use clang' })
  // A message to a paused task is kept for later and doesn't set it going again.
  expect(get(id).status).toBe('paused')
  await manager.control(id, 'resume', {})
  await reaches(id, 'completed')
  expect(get(id).error).toBeUndefined()
  // The second request reports the interruption first and then the message, in the order in which
  // they happened.
  expect(JSON.stringify(requests[1]!.messages)).toMatch(/Interrupted.*use clang/)
})

it('keeps what the user wrote to a task that had not begun when Jarn was quit', async () => {
  const first = setUp()
  // Stays pending, which keeps the second task queued, since both use one folder.
  first.replies.One = [() => new Promise(() => {})]
  const projectPath = first.project()
  await first.start('One', { projectPath })
  const { id } = await first.start('Two', { projectPath })
  const write = (text: string) => first.manager.control(id, 'message', { text })
  // A task that hasn't begun holds ten messages. The eleventh is refused with a reason instead of
  // being dropped silently.
  for (let count = 0; count < 10; count++) await write('use clang')
  await expect(write('and one more')).rejects.toThrow('has not started yet')
  first.manager.dispose()

  const second = setUp({ folder: first.folder })
  await second.manager.control(id, 'resume', {})
  await second.reaches(id, 'completed')
  expect(JSON.stringify(second.requests[0]!.messages)).toContain('use clang')
})

it('cancels for good, and starts the next task', async () => {
  const { manager, replies, start, reaches, get, results, project } = setUp()
  replies.Stuck = [() => new Promise(() => {})]
  const projectPath = project()
  const { id } = await start('Stuck', { projectPath })
  const next = await start('Next', { projectPath })
  await soon.passes(() => expect(get(id).status).toBe('running'))
  expect(manager.cancel(id)).toBe(true)
  // The reply of the canceled worker is still pending. The next task in the folder must start
  // without waiting for it.
  await reaches(next.id, 'completed')
  expect(get(id)).toMatchObject({ status: 'canceled', summary: 'Canceled' })
  expect(manager.cancel(id)).toBe(false)
  // A second cancel changes nothing, so the mailbox gets one closing entry and not two.
  expect(results.filter(([task]) => task === `background:${id}`)).toHaveLength(1)
  await expect(manager.control(id, 'message', { text: 'go on' })).rejects.toThrow('has ended')
  const { updatedAt } = get(id)
  // The changes of a canceled task can still be looked at, and doing so leaves the time of its end
  // alone.
  expect(await manager.control(id, 'review', {})).toMatchObject({ text: 'a change' })
  // Lists show it as the time at which the task ended.
  expect(get(id)).toMatchObject({ updatedAt, workspaceChanges: true })
})

it('keeps a finished draft out of the application that it waits for when it is canceled', async () => {
  const { manager, start, reaches, get } = setUp()
  const deliver = { kind: 'app', app: 'Notes', display: 'Notes' } as const
  const { id } = await start('Write a text on Rome', { deliver })
  await reaches(id, 'completed')
  // The first cancel gives up the waiting delivery and so returns true. The second finds nothing
  // left to cancel, and the task stays completed in both cases.
  expect([manager.cancel(id), manager.cancel(id)]).toEqual([true, false])
  expect(get(id)).toMatchObject({ status: 'completed', delivered: true })
})

it('stops at its spending limit, and spends as much again when the user continues', async () => {
  const { manager, replies, start, reaches, get } = setUp()
  // Four turns at a cost of 1 each: two use up the first limit of 2, and the other two use up what
  // the resume adds.
  replies.Research = Array.from({ length: 4 }, () => call('run_command', { command: 'ls' }))
  const { id } = await start('Research', { budget: { maxCostUsd: 2 } })
  await reaches(id, 'paused')
  expect(get(id)).toMatchObject({ budgetStop: { kind: 'paused' }, usage: { costUsd: 2 } })
  await manager.control(id, 'resume', {})
  await soon.passes(() => expect(get(id)).toMatchObject({ status: 'paused', usage: { costUsd: 4 } }))
  // The limit counts the whole cost of the task, so another 2 on top of the 2 already spent makes
  // 4.
  expect(get(id).budget).toEqual({ maxCostUsd: 4 })
})

it.each([
  [{ projectPath: '/nowhere/at/all' }, "can't find the folder"],
  [{ budget: { maxCostUsd: 51 } }, 'Invalid maxCostUsd budget (maximum 50).'],
  [{ crew: { crewId: 'x' } as never }, 'Invalid crew worker.'],
  [{ kind: 'make-coffee' }, 'not available'],
  [{ goal: ' ' }, 'Tell me'],
])('refuses the start %j', async (input, message) => {
  const { start, manager } = setUp()
  await expect(start('Fix it', input)).rejects.toThrow(message)
  // A refused start must not leave a record behind, whichever check refused it.
  expect(manager.list()).toEqual([])
})

it('fails with the reason, and can be tried again', async () => {
  const { manager, replies, start, reaches, get } = setUp()
  replies.Fix = [
    () => {
      throw new Error('No such model, token hunter22')
    },
  ]
  const { id } = await start('Fix')
  await reaches(id, 'failed')
  expect(get(id)).toMatchObject({ error: 'No such model, token [redacted]', outcome: 'failed' })
  // The failing reply has been used up, so this try gets the default one and completes.
  await manager.control(id, 'resume', {})
  await reaches(id, 'completed')
  expect(get(id).error).toBeUndefined()
})

it('reports a build that still fails, whatever the worker claims, and tells it so when it is tried again', async () => {
  // Every command ends with code 1, and there are no changes that could turn the failure into a
  // proposed result.
  const { manager, replies, requests, start, reaches, get } = setUp({ exitCode: 1, hasChanges: false })
  const build = call('run_command', { command: 'npm', args: ['run', 'build'] })
  const claim = say('Done: the build ends with exit code 0.')
  // The first claim is sent back to the worker with the failing run. When it repeats the claim,
  // the task ends as failed, which makes three requests.
  replies['Fix the build'] = [build, claim, claim]
  const { id } = await start('Fix the build', { budget: { maxCostUsd: 20 } })
  await reaches(id, 'failed')
  expect(requests).toHaveLength(3)
  expect(JSON.stringify(requests[2]!.messages.at(-1))).toContain('your last run of `npm run build`')
  // The finding of the manager comes first, and the worker's own claim follows it.
  expect(get(id)).toMatchObject({
    spokenSummary: 'The build still fails.',
    summary: expect.stringMatching(/^The build still fails\. \(`npm run build`\)\n\nDone:/),
  })
  const left = { what: 'get a licence', why: 'user' } as const
  const honest = {
    content: say('The build still fails: there is no licence.'),
    success: 'failed',
    left,
  } as const
  replies['Fix the build'] = [() => honest]
  await manager.control(id, 'resume', {})
  // The status was failed before this try as well, so only the new summary shows that the try is
  // over.
  await soon.passes(() => expect(get(id).summary).toBe('The build still fails: there is no licence.'))
  expect(JSON.stringify(requests.at(-1)!.messages)).toContain('Try again: `npm run build` still fails.')
  expect(get(id)).toMatchObject({ status: 'failed', left })
  await manager.control(id, 'resume', {})
  // On the next try, the worker is reminded of what it had left to the user.
  await soon(() => JSON.stringify(requests.at(-1)!.messages)).toContain('You left this: get a licence')
})

it.each([
  ['failed', { hasChanges: false }, { status: 'failed', outcome: 'failed' }],
  ['partial', { hasChanges: false }, { status: 'completed', outcome: 'partial' }],
  ['failed', { hasChanges: true }, { status: 'completed', outcome: 'proposed', success: 'failed' }],
  ['done', { hasChanges: false }, { status: 'completed' }],
] as const)('ends a task whose worker says "%s", with %j, as %j', async (success, given, record) => {
  const { start, replies, reaches, get } = setUp(given)
  replies.Compare = [() => ({ content: say("I couldn't find a photo twice."), success })]
  const { id } = await start('Compare')
  // With changes, a failed attempt still completes as proposed, so the user can look at them.
  // Without changes, it counts as failed.
  await reaches(id, record.status)
  expect(get(id)).toMatchObject(record)
})

it.each([
  [
    'a report, though it reached nothing',
    () => ({ content: say('Press Submit.'), success: 'failed' as const }),
    'left to the user',
  ],
  ['an error', () => Promise.reject(new Error('No such model')), 'closed'],
])("after %s, a worker's browser is %s", async (_end, reply, end) => {
  // The same array goes into setUp, so the test can read what the resource noted.
  const browserEnds: string[] = []
  const { start, replies, reaches } = setUp({ hasChanges: false, browserEnds })
  replies['Fill in the form'] = [reply]
  const { id } = await start('Fill in the form')
  await reaches(id, 'failed')
  // Both tasks end as failed, but only a worker that reported has a page the user may need. The
  // exact list also shows that the browser ended once.
  await soon(() => browserEnds).toEqual([end])
})

it('erases what has ended, but no changes or files that the user has not taken over', async () => {
  const { manager, replies, start, reaches, folder } = setUp()
  replies.Wait = [() => new Promise(() => {})]
  const running = await start('Wait')
  // The second task has no project, so its files lie in its own task folder and would be lost with
  // it.
  const ended = [
    await start('Fix the test'),
    await start('Write a letter', { projectPath: '', surface: 'desk' }),
    await start('Fix the docs'),
  ]
  for (const { id } of ended) await reaches(id, 'completed')
  // Takes the last task out of the list, so ended holds only the two whose results are kept.
  const applied = ended.pop()!
  replies['Fix the page'] = [() => Promise.reject(new Error('No.'))]
  const failed = await start('Fix the page')
  await reaches(failed.id, 'failed')
  await manager.control(applied.id, 'apply', {})
  await manager.erase()
  // The failed task is kept as well, since its copy still holds changes.
  const kept = [running, ...ended, failed].map(({ id }) => id)
  expect(manager.list().map(({ id }) => id)).toEqual(kept)
  // The folders are named after the task ids. Both sides are sorted because reading a directory
  // promises no useful order.
  expect(readdirSync(join(folder, 'tasks')).sort()).toEqual(kept.toSorted())
  expect(readFileSync(join(folder, 'history.json'), 'utf8')).not.toContain('Fix the docs')
})

it.each([
  { memory: 'on', later: 'me', status: 'completed', told: [true, true] },
  { memory: 'switched off', later: null, status: 'completed', told: [true, false] },
  { memory: 'off from the start', first: null, later: null, status: 'completed', told: [false, false] },
  { memory: 'of another account', later: 'bob', status: 'paused', told: [true] },
  { memory: 'switched off by another account', later: null, user: 'bob', status: 'paused', told: [true] },
  { memory: 'off with a new user', first: null, later: null, user: 'bob', status: 'paused', told: [false] },
])('ends as $status with the memory $memory, also as the task of a crew', async (row) => {
  // The told list has one entry per worker turn: whether the remembered fact was in that request.
  // A paused row has only one entry, since no second turn may take place.
  const { first = 'me', later, user = 'me', status, told } = row
  const account = { id: 'me' }
  let scope: string | null = first
  const note = {
    item: { id: 'note' },
    fact: 'Prefers tabs',
    supersession: { status: 'current' },
  } as RetrievedMemory
  const { replies, requests, manager, project, reaches, get } = setUp({
    account,
    memory: {
      scope: async () => scope,
      // Gives the fact only for the scope that is valid now, so a request with an outdated scope
      // gets nothing.
      retrieve: async (_query, wanted) => (wanted === scope ? [note] : []),
    },
  })
  for (const [goal, options] of Object.entries({
    'Fix the test': {},
    'Fix the page': { ownerScope: 'me' },
  })) {
    // The reply of the previous goal changed both values, so each round has to start from the
    // first state again.
    scope = first
    account.id = 'me'
    // The switch happens during the first turn. The tool call then forces a second turn, in which
    // the manager has to notice it.
    replies[goal] = [
      () => {
        scope = later
        account.id = user
        return call('run_command', { command: 'ls' })
      },
    ]
    const { id } = await manager.start({ kind: 'agent-task', goal, projectPath: project(goal) }, options)
    await reaches(id, status)
    // The task keeps the account that started it, even if somebody else is signed in by now.
    expect(get(id).account).toBe('me')
    const asked = requests.filter((request) => request.goal === goal)
    expect(asked.map((request) => JSON.stringify(request).includes(note.fact))).toEqual(told)
  }
})

it('erases the runs of one job, also one that still runs, and keeps report files when the history is cleared', async () => {
  const report = (id: string) => join(folder, `${id}.md`)
  const folder = scratchFolder()
  const { manager, replies, start, reaches } = setUp({
    folder,
    hasChanges: false,
    async fileReport(task) {
      task.reportPath = report(task.id)
      writeFileSync(task.reportPath, task.summary)
    },
  })
  replies.Wait = [() => new Promise(() => {})]
  const job = { id: 'brief' }
  const ended = await start('Brief me', { job })
  const other = await start('Sum up the week', { job: { id: 'week' } })
  for (const { id } of [ended, other]) await reaches(id, 'completed')
  const running = await start('Wait', { job })
  await reaches(running.id, 'running')
  await manager.eraseJob(job.id)
  // One of the runs is still working, so its record and folder may go a moment later.
  await soon(() => manager.list().map(({ id }) => id)).toEqual([other.id])
  await soon(() => readdirSync(join(folder, 'tasks'))).toEqual([other.id])
  // Erasing a job takes its report files with it, while the report of the other job stays.
  expect([ended, other].map(({ id }) => existsSync(report(id)))).toEqual([false, true])

  manager.dismiss(other.id)
  // Clearing the history removes the dismissed record but leaves its report, which now belongs to
  // the user.
  await manager.erase({ isHistory: true })
  expect([manager.list(), existsSync(report(other.id))]).toEqual([[], true])
})

it('erases only the tasks of the account that is signed in', async () => {
  const account = { id: 'ada' }
  const { manager, start, reaches } = setUp({ account, hasChanges: false })
  const { id } = await start('Fix the test')
  await reaches(id, 'completed')
  account.id = 'bob'
  // Another account is signed in, so this must leave the task alone.
  await manager.erase()
  account.id = 'ada'
  // The owner is back, but the history holds only what was dismissed, so the task stays until the
  // dismiss below.
  await manager.erase({ isHistory: true })
  expect(manager.list()).toHaveLength(1)
  manager.dismiss(id)
  await manager.erase({ isHistory: true })
  expect(manager.list()).toEqual([])
})

it('hands a collected key on and leaves it nowhere in the data folder, also when the task has asked something', async () => {
  const { manager, replies, project, reaches, get, folder } = setUp()
  const goal = 'Fetch the API key'
  // The quote, the slash and the plus sign make the JSON and URL forms differ from the plain key,
  // so that each form is a test of its own.
  const key = 'q7"none+/Zx81'
  const forms = [
    key,
    JSON.stringify(key).slice(1, -1),
    encodeURIComponent(key),
    btoa(key),
    Buffer.from(key).toString('hex'),
  ]
  // The key passes through a command, a file and the final answer, with a question in between that
  // makes the task wait and go on.
  replies[goal] = [
    call('run_command', { command: 'echo', args: forms }),
    call('ask_user', { question: 'Which project?' }),
    call('write_file', { path: 'key.txt', content: key }),
    say(`I found ${key}.\nJARN_VALUE API_KEY=${key}`),
  ]
  const take = vi.fn()
  const { id } = await manager.start(
    { kind: 'agent-task', goal, projectPath: project() },
    { setupValues: { names: ['API_KEY'], take } },
  )
  await reaches(id, 'waiting_for_input')
  await manager.answer(id, 'The second')
  await reaches(id, 'completed')
  expect(take).toHaveBeenCalledWith({ API_KEY: key })
  // The value is masked in the summary, and the line that handed it over is gone. The task can't
  // be resumed, since its folder is deleted.
  expect(get(id)).toMatchObject({ summary: 'I found [collected].', execution: { recoverable: false } })
  const taskFolder = join(folder, 'tasks', id)
  await soon(() => existsSync(taskFolder)).toBe(false)
  manager.dispose()
  const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) =>
    entry.isFile(),
  )
  // Without any files, the search below would pass without having checked anything.
  expect(files.length).toBeGreaterThan(0)
  const texts = files.map(({ parentPath, name }) => readFileSync(join(parentPath, name), 'utf8')).join('\n')
  for (const form of forms) expect(texts).not.toContain(form)

  // The application ended before the folder was deleted.
  mkdirSync(taskFolder)
  // A new manager on the same folder has to finish the deletion when it loads.
  setUp({ folder })
  await soon(() => existsSync(taskFolder)).toBe(false)
})

it('pauses a task that needs a signed-out service until the user signs in again or writes to it', async () => {
  // A variable, so that the user can seem to sign in again later in the test.
  let signInLine: string | undefined = 'Linear needs you to sign in again.'
  const connected: ConnectedServices = {
    signInLine: () => signInLine,
    offered: () => ({ connectorTools: [] }),
    tool: () => undefined,
    sawUntrusted() {},
    openingNote: () => '',
    nudge: () => null,
    finish: (answer) => answer,
    report: () => ({ receipts: [] }),
  }
  const { manager, start, reaches, get, requests } = setUp({ connected })
  const [signsIn, goesOn] = [await start('Sum up Linear'), await start('Sum up my Linear issues')]
  for (const { id } of [signsIn, goesOn]) {
    await reaches(id, 'paused')
    expect(get(id).summary).toBe(signInLine)
  }
  // The tasks pause before their first turn, so nothing is spent on work that can't succeed yet.
  expect(requests).toEqual([])

  // What the user wrote lets the task go on, although the service is still signed out.
  await manager.control(goesOn.id, 'message', { text: 'Go on without Linear' })
  await manager.control(goesOn.id, 'resume', {})
  await reaches(goesOn.id, 'completed')
  expect(JSON.stringify(requests[0])).toContain('Go on without Linear')

  // From here on the service counts as signed in, so a plain resume is enough for the other task.
  signInLine = undefined
  await manager.control(signsIn.id, 'resume', {})
  await reaches(signsIn.id, 'completed')
})
