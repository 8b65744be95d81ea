/*
 * Drives the worker loop with scripted model replies. `setUp` takes a queue of replies, one for
 * each turn, and records copies of the requests and checkpoints, so that a test can check what the
 * model was told and what was stored at that point. Tools are small functions that return, throw
 * or stay pending. To go on after a question, a test makes a second `setUp` from the last
 * checkpoint of the first; what is pushed into `inbox` is what the user wrote.
 */
import { expect, it, vi } from 'vitest'
import type {
  WorkerBlock,
  WorkerTurnRequest,
  WorkerTurnResponse,
} from '../../../shared/backend/protocol/worker-turn.ts'
import { CommandPolicyHold, commandKey } from '../../safety/commands/approval.ts'
import { createApprovals } from '../contract/approvals.ts'
import type { WorkerCheckpoint } from '../contract/checkpoint.ts'
import type { ToolCall, WorkerTool } from '../contract/worker-tool.ts'
import type { BackgroundWorkerOptions, WorkerRunResult } from './options.ts'
import { runBackgroundWorker } from './run-worker.ts'
import { BackgroundTurnError } from './turns/turn-error.ts'

const use = (id: string, name: string, input: object = {}): WorkerBlock => ({
  type: 'tool_use',
  id,
  name,
  input,
})
const say = (text: string): WorkerBlock => ({ type: 'text', text })
type Report = Pick<WorkerTurnResponse, 'success' | 'left'>
/**
 * A bare array is a turn without a report, the object form adds one, an error makes the turn fail,
 * and a function runs during the turn, so it can change the world at that moment.
 */
type Reply =
  | WorkerBlock[]
  | (Report & { content: WorkerBlock[] })
  | Error
  | ((request: WorkerTurnRequest) => WorkerBlock[])

/**
 * These two helpers differ only in `isReadOnly`. The test of a long call depends on it: a read
 * still runs beside a pending build, and an edit does not.
 */
const reads = (run: WorkerTool['run']): WorkerTool => ({ isReadOnly: () => true, run })
const changes = (run: WorkerTool['run']): WorkerTool => ({ isReadOnly: () => false, run })

function setUp(replies: Reply[], given: Partial<BackgroundWorkerOptions> = {}) {
  const requests: WorkerTurnRequest[] = []
  const saved: WorkerCheckpoint[] = []
  const inbox: string[] = []
  const questions: string[] = []
  const options: BackgroundWorkerOptions = {
    taskId: 'task',
    goal: 'Fix the test',
    opening: 'Fix the test',
    signal: new AbortController().signal,
    tools: {},
    async turn(request) {
      // A copy keeps the messages as they stood at this turn, even if the loop later adds to the
      // same array.
      requests.push(structuredClone(request))
      // A failed turn uses up a reply too, so a retry takes the next one in the queue.
      const reply = replies.shift()!
      if (reply instanceof Error) throw reply
      const given = typeof reply === 'function' ? reply(request) : reply
      const told = Array.isArray(given) ? { content: given } : given
      const stopReason = told.content.some(({ type }) => type === 'tool_use') ? 'tool_use' : 'end_turn'
      // Each successful turn costs exactly 1 USD and 10 input tokens, so the expected totals
      // follow from the number of turns.
      return { ...told, stopReason, model: 'm', usage: { inputTokens: 10, outputTokens: 1, costUsd: 1 } }
    },
    async save(checkpoint) {
      saved.push(structuredClone(checkpoint))
    },
    // `splice(0)` empties the inbox while returning it, so a message is handed over once.
    takeMessages: () => inbox.splice(0),
    question: (text) => void questions.push(text),
    // Waits through `sleep` end at once, so retries take no real time. `given` is spread after the
    // defaults and can replace each of them.
    sleep: async () => true,
    ...given,
  }
  return { options, requests, saved, inbox, questions, run: () => runBackgroundWorker(options) }
}

/**
 * The message becomes JSON text, in which a line break reads as a backslash and an n. That is why
 * expectations write `\\n`.
 */
const lastMessage = (request: WorkerTurnRequest | undefined) => JSON.stringify(request?.messages.at(-1))
const answerOf = (result: WorkerRunResult) => (result.end === 'answered' ? result.answer : result.end)

it('runs the calls of a turn, stores each call before it runs, and returns the answer', async () => {
  const pendingAtRun: unknown[] = []
  const world = setUp([[use('a', 'read', { path: 'x' }), use('b', 'edit')], [say('The test passes.')]], {
    tools: {
      read: reads(async ({ path }) => `text of ${path}`),
      edit: changes(async () => {
        pendingAtRun.push(world.saved.at(-1)?.pending.map(({ id }) => id))
        throw new Error('no such file')
      }),
    },
  })
  expect(await world.run()).toMatchObject({
    end: 'answered',
    answer: 'The test passes.',
    turns: 2,
    usage: { inputTokens: 20, costUsd: 2 },
  })
  // When the edit starts, `a` has finished and only `b` is pending, while the first save lists
  // both. A stop at either point thus leaves a record of the calls that may have begun.
  expect(pendingAtRun).toEqual([['b']])
  expect(world.saved[0]?.pending.map(({ id }) => id)).toEqual(['a', 'b'])
  const results = world.requests[1]!.messages.at(-1)!.content as WorkerBlock[]
  expect(results[0]).toMatchObject({ tool_use_id: 'a', content: 'text of x' })
  expect(results[1]).toMatchObject({ tool_use_id: 'b', is_error: true })
  // A tool that throws does not end the run: its message opens an error result for the model.
  expect(results[1]!.content).toMatch(/^no such file\n/)
})

it('retries a busy service, waits longer without a connection, and sends what the user wrote meanwhile', async () => {
  const busy = new BackgroundTurnError('busy', { status: 529, retryable: true })
  const offline = new BackgroundTurnError('offline', { retryable: true })
  const lines: string[] = []
  vi.spyOn(console, 'warn').mockReturnValue()
  // Eleven failures come before the answer, although six busy replies in a row end a run. Failures
  // without a status are therefore given more room.
  const world = setUp([busy, busy, ...Array<Error>(9).fill(offline), [say('Done: it works.')]], {
    activity: (line) => void lines.push(line),
    // The user writes during each wait, so the second request must already carry the text.
    sleep: async () => world.inbox.push('use tabs'),
  })
  expect(answerOf(await world.run())).toBe('Done: it works.')
  expect(lines[0]).toMatch(
    /^The AI service is overloaded right now\. Retrying in 2s \(attempt 2 of 6\)\. Your task is safe and will continue\.$/,
  )
  // The last line is empty, so the retry notice does not stay up after the turn succeeds.
  expect(lines.slice(-2)).toEqual([expect.stringContaining('(attempt 6 of 6)'), ''])
  expect(lastMessage(world.requests[1])).toContain('User follow-up instructions:\\nuse tabs')

  const refused = new BackgroundTurnError('no key', { status: 400, retryable: false })
  await expect(setUp([refused]).run()).rejects.toThrow('no key')
  // The queue holds exactly six errors. A seventh turn would find it empty and fail with a
  // different error than `busy`; the single refusal above works the same way.
  await expect(setUp(Array<Error>(6).fill(busy)).run()).rejects.toThrow('busy')
})

// A plain yes passes. A yes with a condition, another time, another target or a further request
// counts as a no, and so does "send it", which contains no yes.
it.each([
  ['yes please', true],
  ['ok then do it', true],
  ['yes, and tell me if it fails', false],
  ['yes but only the dry run', false],
  ["ok then don't", false],
  ['yes, run it tomorrow', false],
  ['yes, run it at 15:30', false],
  ['yes, run the other one', false],
  ['okay and is that safe', false],
  ['no, use the staging one', false],
  ['send it', false],
])('holds a command until the user replies, and takes "%s" as a yes: %s', async (reply, allowed) => {
  const key = commandKey('npm', ['publish'])
  const decision = { verdict: 'ask', reason: 'publishes a package', command: 'npm publish' } as const
  const approvals = createApprovals()
  const ran = vi.fn()
  const publish = changes(async (_input, call: ToolCall) => {
    if (!call.approvals.allows(key)) {
      // The user has not read the question yet.
      first.inbox.push('yes')
      throw new CommandPolicyHold(decision, key)
    }
    ran()
    return 'published'
  })
  const first = setUp([[use('a', 'publish'), use('b', 'publish')]], { tools: { publish }, approvals })
  expect((await first.run()).end).toBe('asked')
  // Both calls are for the same command, yet only one question is put.
  expect(first.questions).toEqual([
    'This task wants to run `npm publish`, which publishes a package. It reaches beyond this task. Reply yes to allow it once, or tell me what to do instead.',
  ])

  const again = setUp([[use('c', 'publish')], [use('d', 'publish')]], {
    tools: { publish },
    approvals,
    checkpoint: first.saved.at(-1),
  })
  // What the first run left unread comes before the reply. A "yes" written before the question
  // must not count, or the command would run in the rows marked false.
  again.inbox.push(...first.inbox, reply)
  // After a yes, call `c` uses up the approval and `d` is held again; otherwise `c` is held at
  // once. Both paths end in a question, so the count of runs tells them apart.
  expect((await again.run()).end).toBe('asked')
  expect(lastMessage(again.requests[0])).toContain(
    allowed ? 'The user approved running `npm publish` once.' : 'The user did not approve `npm publish`.',
  )
  expect(ran).toHaveBeenCalledTimes(allowed ? 1 : 0)
})

it('asks about one machine at a time when a turn reads two, so that the yes is for the one in the question', async () => {
  const look = reads(async ({ host }) => {
    const decision = { verdict: 'ask', reason: 'looks at it', command: `ssh ${host} uptime` } as const
    // The key is the host, so each call needs an approval of its own. The question and the stored
    // key must agree, or a yes would allow the other machine.
    throw new CommandPolicyHold(decision, String(host))
  })
  const { run, questions, saved } = setUp(
    [[use('a', 'look', { host: 'box' }), use('b', 'look', { host: 'nas' })]],
    { tools: { look } },
  )
  expect((await run()).end).toBe('asked')
  expect(questions).toEqual([expect.stringContaining('ssh box uptime')])
  expect(saved.at(-1)?.awaitingCommand?.key).toBe('box')
})

it('shortens a conversation that the model finds too long', async () => {
  // Status and `retryable` are the same as in the refusal "no key", which ends a run. Only the
  // message tells this case apart.
  const tooLong = new BackgroundTurnError('prompt is too long', { status: 400, retryable: false })
  const read = reads(async () => 'x'.repeat(400_000))
  const world = setUp([[use('a', 'read')], tooLong, [say('Read it.')]], { tools: { read } })
  expect(answerOf(await world.run())).toBe('Read it.')
  expect(lastMessage(world.requests[1])!.length).toBeGreaterThan(400_000)
  expect(lastMessage(world.requests[2])!.length).toBeLessThan(300_000)
})

it('lets a long call run on, holds back the changes that may need it, and adds its result later', async () => {
  let finish = (_output: string) => {}
  const edit = vi.fn(async () => 'edited')
  const world = setUp(
    [
      [use('a', 'build'), use('b', 'edit'), use('c', 'read')],
      () => {
        // The build settles during the second turn, after that request was sent, so its result can
        // first appear in the third.
        finish('built')
        return [say('Waiting for the build.')]
      },
      [say('Built.')],
    ],
    {
      heartbeatMs: 30,
      tools: {
        build: changes((_input, call) => {
          call.describeRun(() => 'session p1, silent for 2 min')
          // The promise stays open until the test calls `finish`, so the loop has to move on to
          // the next turn without it.
          return new Promise((resolve) => (finish = resolve))
        }),
        edit: changes(edit),
        read: reads(async () => 'text'),
      },
    },
  )
  expect(answerOf(await world.run())).toBe('Built.')
  expect(edit).not.toHaveBeenCalled()
  expect(lastMessage(world.requests[1])).toMatch(
    /Still running after.*Not run: .*"text".*Still running: build \(.*session p1, silent for 2 min/s,
  )
  // Call `a` was already answered with "Still running", so the output comes as later text that
  // names the call by its id.
  expect(lastMessage(world.requests[2])).toContain('Result of the earlier build call (a):\\nbuilt')
})

it('takes a report that the goal is reached while a server still runs, and waits for a worker that has not said so', async () => {
  const server = changes(() => new Promise<string>(() => {}))
  const world = setUp(
    [
      [use('a', 'serve')],
      [say('I wait until it is up.')],
      { content: [say('The page works.')], success: 'done' },
    ],
    { heartbeatMs: 30, outlivingCalls: new Map(), tools: { serve: server } },
  )
  // The first text carries no report, so with the server pending it does not end the run. The
  // second says `done`, which ends it although the server never settles.
  expect(answerOf(await world.run())).toBe('The page works.')
  expect(world.requests).toHaveLength(3)
  // A `running` entry would mark the server as a call whose result is still awaited.
  expect(world.saved.at(-1)).not.toHaveProperty('running')
})

it('hands the result of a call that ran on over to the run after a question', async () => {
  let finish = (_output: string) => {}
  // Both runs share this `outlivingCalls` map, through which the second can reach the pending
  // build. A checkpoint is copied as plain data and cannot carry a promise.
  const given = {
    heartbeatMs: 30,
    outlivingCalls: new Map(),
    tools: { build: changes(() => new Promise<string>((resolve) => (finish = resolve))) },
  }
  const first = setUp([[use('a', 'build')], [use('b', 'ask_user', { question: 'Which port?' })]], given)
  expect((await first.run()).end).toBe('asked')
  // The build ends between the two runs, while no loop is active to receive it.
  finish('built')
  const next = setUp([[say('Waiting.')], [say('Built.')]], { ...given, checkpoint: first.saved.at(-1) })
  next.inbox.push('3000')
  expect(answerOf(await next.run())).toBe('Built.')
  const told = JSON.stringify(next.requests.at(-1)!.messages)
  expect(told).toContain('Result of the earlier build call (a):\\nbuilt')
  expect(told).not.toContain('will not arrive')
})

it('tells the model which call a stop cut off, and does not run it again', async () => {
  // The state after a stop in mid-turn: `a` has its result, `b` was stored as pending and may have
  // run in part, and `c` is a long call that was still going.
  const checkpoint: WorkerCheckpoint = {
    messages: [
      { role: 'user', content: 'Fix the test' },
      { role: 'assistant', content: [use('a', 'read'), use('b', 'edit')] },
      { role: 'user', content: [{ type: 'tool_result', tool_use_id: 'a', content: 'text' }] },
    ],
    usage: { inputTokens: 0, outputTokens: 0, costUsd: 3 },
    turns: 1,
    pending: [{ id: 'b', name: 'edit', label: 'edit' }],
    running: [{ id: 'c', name: 'run_command', label: 'run_command make' }],
  }
  const world = setUp([[say('It was done already.')]], { checkpoint })
  // The totals continue from the checkpoint: 1 + 1 turns, and 3 + 1 USD.
  expect(await world.run()).toMatchObject({ turns: 2, usage: { costUsd: 4 } })
  // `b` gets an error result in the same message as the result of `a`, so that no tool use is left
  // without one.
  expect(world.requests[0]!.messages.at(-1)!.content).toMatchObject([
    { tool_use_id: 'a', content: 'text' },
    { tool_use_id: 'b', is_error: true, content: expect.stringContaining('Interrupted') },
    {
      type: 'text',
      text: expect.stringContaining(
        'will not arrive, because the task stopped while they ran: run_command make',
      ),
    },
    { type: 'text' },
  ])
})

it('stops before its spending limit', async () => {
  const read = reads(async () => 'text')
  const calls = Array.from({ length: 9 }, (_, n) => [use(`c${n}`, 'read')])
  // After two turns 2 USD are spent, and a third at the same price would make 3, above 2.5. The
  // run ends there with seven replies unused.
  expect(await setUp(calls, { tools: { read }, maxCostUsd: 2.5 }).run()).toMatchObject({
    end: 'budget',
    kind: 'near',
    turns: 2,
  })
})

it('refuses a change when the project instructions changed since the model read them', async () => {
  let text = 'old'
  // The check has to be awaited before the edit takes effect, since its rejection is what stops
  // the change.
  const edit = changes(async (_input, { beforeChange }) => {
    await beforeChange()
    return 'edited'
  })
  const world = setUp([[use('a', 'edit')], [use('b', 'edit')], [say('Edited.')]], {
    tools: { edit },
    instructions: async () => ({ files: [{ text }] }),
  })
  const { turn } = world.options
  // The text changes while the first turn is under way, so the model has read `old` when edit `a`
  // finds `new`. The second request brings the new text, and edit `b` passes because nothing
  // changes after that.
  world.options.turn = async (request, signal) => {
    text = 'new'
    return turn(request, signal)
  }
  await world.run()
  expect(lastMessage(world.requests[1])).toContain('project instructions apply')
  expect(lastMessage(world.requests[2])).toContain('"edited"')
})

const SECTIONS = 'Write the five sections'
const SEVERAL = 'Install the dependencies, then run the tests and report the results.'
const held = { verdict: 'refuse', reason: 'deletes files', command: 'rm -r old', matched: 'command' } as const

// The columns are goal, answer, report and nudge; without a nudge the first answer stands. A step
// left `open` gets one. A step left as `tried` gets one only for the goal with several parts, and
// one left to the `user` gets none.
it.each<[string, string, Report, string?]>([
  [
    SECTIONS,
    'The three best jobs are listed above. Shall I write the first application?',
    { success: 'done' },
  ],
  [
    SECTIONS,
    'I drafted two of the five sections.',
    { success: 'partial', left: { what: 'write the other three', why: 'open' } },
    'you offered to write the other three instead of doing it. The goal needs it: "Write the five sections".',
  ],
  [
    SECTIONS,
    'The log may tell more.',
    { success: 'partial', left: { what: 'read the log with `tail -n 50 app.log`', why: 'open' } },
    'you asked the user to run `tail -n 50 app.log`',
  ],
  [
    SECTIONS,
    'The old backups are still there.',
    { success: 'partial', left: { what: 'delete the old backups', why: 'open' } },
    "That step deletes files, so it needs the user's go-ahead",
  ],
  [SECTIONS, 'Sign in first.', { success: 'failed', left: { what: 'sign in to GitHub', why: 'user' } }],
  [SECTIONS, 'The shop is down.', { success: 'failed', left: { what: 'reach the shop', why: 'tried' } }],
  [
    SEVERAL,
    'The tests could not run.',
    { success: 'partial', left: { what: 'run the tests', why: 'tried' } },
    'has 3 parts: 1) Install the dependencies 2) run the tests 3) report the results.',
  ],
  [SEVERAL, 'All 12 tests pass. One failed at first.', { success: 'done' }],
  [SEVERAL, 'The tests could not run.', { success: 'partial' }],
])(
  'after "%s" and the report "%s" with %j, sends the worker back once with %j',
  async (goal, text, report, nudge) => {
    const reply = { content: [say(text)], ...report }
    // The same reply is queued twice, since the second must be accepted even though it is no
    // better than the first.
    const world = setUp([reply, reply], {
      goal,
      classifyText: (step) =>
        step.includes('backups') ? held : { verdict: 'allow', reason: '', command: step },
    })
    expect(await world.run()).toMatchObject({ answer: text, ...report })
    expect(world.requests).toHaveLength(nudge ? 2 : 1)
    // Encoding the nudge and cutting off its outer quotes escapes it just as `lastMessage` does,
    // so a nudge with quotes in it can be found.
    if (nudge) expect(lastMessage(world.requests[1])).toContain(JSON.stringify(nudge).slice(1, -1))
  },
)

// One turn runs the tests and one reports. A third follows only when `done` contradicts a failed
// test run; a `partial` that admits it ends after two.
it.each<[string, object, number]>([
  ['Exit 1: 2 failed', { success: 'done' }, 3],
  ['Exit 1: 2 failed', { success: 'partial', left: { what: 'mend the tests', why: 'tried' } }, 2],
  ['12 passed', { success: 'done' }, 2],
])('after the tests end with "%s" and the report says %j, takes %i turns', async (output, report, turns) => {
  const runs = changes(async () => {
    if (output.startsWith('Exit')) throw new Error(output)
    return output
  })
  const reply = { content: [say('The login works.')], ...report }
  const test = use('a', 'run_command', { command: 'npm', args: ['test'] })
  const world = setUp([[test], reply, reply], { tools: { run_command: runs } })
  await world.run()
  expect(world.requests).toHaveLength(turns)
})

it('ends at once when it is canceled, also during a call', async () => {
  const controller = new AbortController()
  const stuck = changes(() => {
    controller.abort(new Error('Canceled'))
    // The call never settles, so the run can end only by heeding the signal while it waits.
    return new Promise(() => {})
  })
  const world = setUp([[use('a', 'stuck')]], { tools: { stuck }, signal: controller.signal })
  await expect(world.run()).rejects.toThrow('Canceled')
})
