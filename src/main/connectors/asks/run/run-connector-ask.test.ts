/*
 * Runs whole asks against one test tracker, with a scripted model in place of a real one. The
 * `run` helper hands out the scripted replies in order, records what the model was sent and turns
 * a fallback into a thrown error, so most tests read only an answered result. Tests bend one
 * dependency at a time: the host's task tools, the latency budget, the park or the model's turn.
 * The tracker, its issues and the connection are shared, so a test that changes them affects the
 * later ones unless the change is undone.
 */
import { afterAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import type { WorkerBlock, WorkerTurnRequest } from '../../../../shared/backend/protocol/worker-turn.ts'
import type { ConnectorAskRequest } from '../../../../shared/connectors/asks.ts'
import { CONNECTOR_WALK_OFFER } from '../../../../shared/connectors/asks.ts'
import { runBackgroundWorker } from '../../../tasks/worker/run-worker.ts'
import { ReauthRequired } from '../../contract/errors.ts'
import { connectTracker } from '../connected-tracker.testing.ts'
import { ParkedConnectorAsks } from '../parked-asks.ts'
import { createLookAnswer } from './look-answer.ts'
import type { ConnectorAskDeps } from './run.ts'
import { runConnectorAsk } from './run-connector-ask.ts'

/**
 * The count of 230 takes three pages: two of 100 and one of 30. The expected texts below depend on
 * these numbers.
 */
const { tracker, host, connection, confirmWriteArgs } = await connectTracker({ issueCount: 230 })
afterAll(() => tracker.close())
beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Tests set this flag on the shared connection object itself, so it has to be put back before
  // each one.
  Object.assign(connection, { needsReauth: false })
  // Clears a failure mode that an earlier test set but that no call used up. The list of issues is
  // not reset here.
  tracker.state.next = 'answer'
})

/**
 * Each call gets an id of its own. A test that repeats a call spreads the block and sets another
 * id by hand.
 */
const use = (name: string, input: object = {}): WorkerBlock => ({
  type: 'tool_use',
  id: crypto.randomUUID(),
  name: `tracker_${name}`,
  input,
})
const say = (text: string): WorkerBlock => ({ type: 'text', text })
const request = (ask: string, changes: Partial<ConnectorAskRequest> = {}): ConnectorAskRequest => ({
  id: 'ask',
  ask,
  service: 'tracker',
  verb: 'read',
  ...changes,
})

/** Runs an ask with the model's replies. A reply that is missing never comes. */
async function run(
  asked: ConnectorAskRequest,
  replies: WorkerBlock[][] = [],
  deps: Partial<ConnectorAskDeps> = {},
  cancel = new AbortController().signal,
) {
  // One entry per turn, so its length also tells which reply comes next.
  const turns: WorkerTurnRequest[] = []
  // The budget of 20 seconds is long enough not to matter in most tests. A test that passes its
  // own `latency` must check that one, since the helper returns this default.
  const latency = { budgetMs: () => 20_000, record: vi.fn(), timedOut: vi.fn() }
  const result = await runConnectorAsk(
    {
      host,
      latency,
      runTurnLoop: runBackgroundWorker,
      park: new ParkedConnectorAsks(),
      async turn(sent) {
        // The copy keeps each request as it was sent, even if the message list grows in later
        // turns.
        turns.push(structuredClone(sent))
        const content = replies[turns.length - 1]
        // The promise ignores the abort signal, so an ask without a scripted reply ends only
        // through the budget timer or a cancel. Tests that expect no turn at all would hang here
        // until then.
        if (!content) return new Promise<never>(() => {})
        // A reply with a tool call asks the loop to run it and come back; a reply of text alone
        // ends the turn.
        const stopReason = content.some(({ type }) => type === 'tool_use') ? 'tool_use' : 'end_turn'
        return { content, stopReason, model: 'm', usage: { inputTokens: 1, outputTokens: 1, costUsd: 0.01 } }
      },
      ...deps,
    },
    asked,
    cancel,
  )
  // A fallback becomes an error of the form "reason: detail", which the tests of missing tools and
  // of a failing model match against.
  if (result.outcome !== 'answered') throw new Error(`${result.reason}: ${result.detail}`)
  // `last` is the final message of the last request as JSON, which is where a tool's result shows
  // up. It is undefined when the model had no turn.
  return { ...result, turns, latency, last: JSON.stringify(turns.at(-1)?.messages.at(-1)) }
}

/** Makes the second call of the next ask fail. */
function failSecondCall(how: 'hang' | 'lose reply'): Partial<ConnectorAskDeps> {
  // The wrapper keeps its count per task, so every ask starts again from zero.
  const forTask: typeof host.forTask = (options) => {
    const tools = host.forTask(options)
    let made = 0
    return {
      ...tools,
      callFull(...call) {
        // The mode is set just before the call is passed on, so the first call is answered
        // normally and the second one meets the failure.
        if (++made === 2) tracker.state.next = how
        return tools.callFull(...call)
      },
    }
  }
  return { host: { ...host, forTask } }
}

it('shows no closed items below an answer about what is still open', async () => {
  const [first] = tracker.issues
  first!.status = 'done'
  // The issues are shared, and this runs even when an expectation fails, so Issue 1 is open again
  // for the tests that count it.
  onTestFinished(() => {
    first!.status = 'open'
  })
  // Both asks get the same list and the same reply. Only their words differ, so the words alone
  // decide whether the closed issue stays on the card.
  const ask = (words: string) => run(request(words), [[use('list_issues')], [say('Ana has the most.')]])
  const titles = ({ card }: Awaited<ReturnType<typeof ask>>) => card?.items.map(({ title }) => title)
  expect(titles(await ask("what's still open for the portal and who has the most?"))).not.toContain('Issue 1')
  expect(titles(await ask('who has the most issues for the portal, and why?'))).toContain('Issue 1')
})

// The tool returns a long list, but the reply names only Issue 9. The card is narrowed to that
// item with nothing left over, so there is no walk to offer.
it('shows the items that an answer names, and offers no walk through the others', async () => {
  const question = 'It is there already: T-9, Issue 9. Should I change that one?'
  const replies = [[use('list_issues')], [say(question)]]
  const { text, card, walk } = await run(request('Is the cut-off button reported?'), replies)
  expect([text, walk]).toEqual([question, undefined])
  expect(card).toMatchObject({ more: 0, items: [{ title: 'Issue 9' }] })
})

// No replies are scripted, so the text has to come from the direct read. The three calls are the
// three pages, and the walk's 205 leaves 25 of the 230 issues out of its count.
it('counts a list of several pages without a model', async () => {
  const { text, turns, toolCalls, walk, source } = await run(
    request('How many open issues are there in Tracker?'),
  )
  expect(text).toBe(
    `You have 230 open issues in Tracker, the most recent being T-1, Issue 1. ${CONNECTOR_WALK_OFFER}`,
  )
  expect([turns.length, toolCalls, walk?.more]).toEqual([0, 3, 205])
  expect(source).toMatchObject({ service: 'Tracker', tools: [{ tool: 'tracker_list_issues', ok: true }] })
})

it('says "at least" when a page can not be read', async () => {
  // The first page brings 100 issues and the reply for the second is lost, so 100 is a lower bound
  // and not the total.
  const { text } = await run(request('How many open issues do I have?'), [], failSecondCall('lose reply'))
  expect(text).toMatch(/^You have at least 100 open issues in Tracker/)
})

it.each([
  ['without a model', 'list the Tracker issues'],
  ['during a turn of the model', 'list my Tracker issues'],
])('says what came back when the service is slow, %s', async (_when, ask) => {
  // Two seconds suffice for the first call but not for the second, which hangs until the budget
  // ends the ask.
  const latency = { budgetMs: () => 2000, record: vi.fn(), timedOut: vi.fn() }
  const { text } = await run(request(ask), [[use('list_issues')]], {
    ...failSecondCall('hang'),
    latency,
  })
  // The first page held 100 issues: three are named and 97 remain.
  expect(text).toBe(
    'Tracker was slow to finish, so this is what came back so far: Issue 1, Issue 2 and Issue 3, and 97 more.',
  )
  // A slow service is noted once as timed out. Its time is not recorded as well, since a cut-off
  // run does not tell how long the service really needs.
  expect([latency.timedOut.mock.calls, latency.record.mock.calls]).toEqual([[['tracker']], []])
})

it('gives the model time to think, which is not the time of the service', async () => {
  const latency = { budgetMs: () => 2000, record: vi.fn(), timedOut: vi.fn() }
  const ask = request('What is Ann working on?')
  const replies = [[use('get_issue', { id: 'T-1' })], [say('On the portal.')]]
  let turns = 0
  const turn: ConnectorAskDeps['turn'] = async () => {
    // Two turns of 1100 ms add up to 2200 ms, more than the service's budget of 2000 ms. The ask
    // still succeeds because the model's thinking does not use up that budget.
    await new Promise((resolve) => setTimeout(resolve, 1100))
    const content = replies[turns++]!
    // The counter was already raised above, so the first reply gives 1 < 2 and counts as a tool
    // call, and the second gives 2 < 2 and ends the turn.
    const stopReason = turns < replies.length ? 'tool_use' : 'end_turn'
    return { content, stopReason, model: 'm', usage: { inputTokens: 1, outputTokens: 1, costUsd: 0 } }
  }
  expect((await run(ask, [], { latency, turn })).text).toBe('On the portal.')
  // The recorded time is the elapsed time minus the model's, so the 2200 ms of thinking must not
  // show in it.
  expect(latency.record.mock.lastCall![1]).toBeLessThan(2000)

  // Here the helper's own turn never answers, so the model's 50 ms run out first. The blame falls
  // on "I", and the service gets no timeout.
  const { text } = await run(ask, [], { latency, modelMs: 50 })
  expect(text).toBe('I took too long to answer. Ask me again in a moment.')
  expect(latency.timedOut).not.toHaveBeenCalled()
})

it('offers the access for want of which a source on this computer could not be read', async () => {
  // Access is offered only for an entry marked as local, so the tracker is made to pass for one.
  const entry: typeof host.entry = (service) => ({ ...host.entry(service)!, local: true })
  const access = { source: 'messages_read', button: 'Allow' } as const
  const missingAccess = vi.fn(async () => ({ text: 'Want me to turn it on?', access }))
  // The call has no id and must not succeed: a single good receipt would keep the model's own
  // words. As it is, the text of the missing access replaces them.
  const replies = [[use('get_issue')], [say('Reading is off.')]]
  const { text, local } = await run(request('What does the last one say?'), replies, {
    host: { ...host, entry },
    missingAccess,
  })
  expect([text, local]).toEqual(['Want me to turn it on?', { access }])
})

it('answers in time when the service never lists its tools', async () => {
  const forTask: typeof host.forTask = (options) => ({
    ...host.forTask(options),
    // The list of tools never arrives, so only the abort of the run's signal can end the wait. The
    // budget of 20 ms brings that about before any call is made.
    definitions: () => new Promise<never>(() => {}),
  })
  const latency = { budgetMs: () => 20, record: vi.fn(), timedOut: vi.fn() }
  const { text, toolCalls } = await run(request('How many open issues are there in Tracker?'), [], {
    host: { ...host, forTask },
    latency,
  })
  expect(text).toBe('Tracker took too long to answer. Ask me again in a moment.')
  expect(toolCalls).toBe(0)
})

it('makes one issue when the reply of the first attempt is lost', async () => {
  const before = 20
  // Cuts the shared list to 20 issues, so whatever this test creates is found from index 20 on.
  // The list stays short for the tests below.
  tracker.issues.splice(before)
  tracker.state.next = 'lose reply'
  const save = use('save_issue', { title: 'Order chairs' })
  const { turns, text, writeProposed } = await run(
    request('Create an issue to order chairs', { verb: 'write' }),
    [
      [save],
      [{ ...save, id: 'again' }],
      [use('list_issues')],
      [{ ...save, id: 'third' }],
      [say('It is there.')],
      [say('It is there.')],
    ],
  )
  expect(tracker.issues.slice(before).map(({ title }) => title)).toEqual(['Order chairs'])
  // The third request carries the result of the second attempt, which tells the model that the
  // outcome is unclear.
  expect(JSON.stringify(turns[2]?.messages.at(-1))).toContain('ended without a clear result')
  expect([text, writeProposed]).toEqual(['It is there.', true])
})

it('says that nothing was changed when the user declines', async () => {
  // Holds for one confirmation only, so later tests get the usual behaviour back.
  confirmWriteArgs.mockResolvedValueOnce({ approved: false, args: {}, decision: 'declined' } as never)
  const { last, text } = await run(request('Rename T-1', { verb: 'write' }), [
    [use('save_issue', { id: 'T-1', title: 'New' })],
    [say('I would have renamed it to New.')],
  ])
  expect(last).toContain('did not approve this change')
  expect(text).toBe('I would have renamed it to New.')
})

it('says that a change is unconfirmed when its reply never comes', async () => {
  tracker.state.next = 'hang'
  const { text } = await run(
    request('Rename T-2', { verb: 'write' }),
    [[use('save_issue', { id: 'T-2', title: 'New' })]],
    { confirmGraceMs: 500 },
  )
  // The change was sent but neither answered nor read back, so the text may claim neither success
  // nor failure.
  expect(text).toBe(
    "Tracker was slow to finish. I couldn't read the change back from Tracker, so I can't confirm it landed. Check Tracker before trying again.",
  )
})

it('keeps an ask until the user has signed in', async () => {
  const park = new ParkedConnectorAsks()
  Object.assign(connection, { needsReauth: true })
  // The ask meets the wall before the model or a tool is used, so no replies are needed.
  const { text, parked } = await run(request('my issues'), [], { park, account: async () => 'ann' })
  expect(text).toBe(
    "Tracker needs you to sign in again. Tap Connect Tracker or say connect, and I'll finish this.",
  )
  expect(parked?.service).toBe('tracker')
  expect(park.current()).toMatchObject({
    reason: 'signed_out',
    account: 'ann',
    identity: { id: connection.id },
  })

  // The connection still needs a sign-in, but a stopped ask is not parked: the user is told to ask
  // again.
  const cancelled = await run(request('my issues'), [], {}, AbortSignal.abort())
  expect(cancelled).toMatchObject({ text: expect.stringContaining('then ask me again') })
  expect(cancelled.parked).toBeUndefined()

  const notConnected = { host: { ...host, connections: () => [] } }
  expect((await run(request('my issues'), [], { ...notConnected, park })).text).toMatch(
    /^Tracker isn't connected yet/,
  )
  // There is no connection to take an id from, so the identity holds an empty id and the entry's
  // endpoint.
  expect(park.current()?.identity).toEqual({ id: '', endpoint: tracker.endpoint })

  // Without a connection the first auth mode of the entry decides the wording, and `static` asks
  // for a key instead of a sign-in.
  const entry: typeof host.entry = (service) => ({ ...host.entry(service)!, authModes: ['static'] })
  const withKey = { host: { ...notConnected.host, entry }, park }
  expect((await run(request('my issues'), [], withKey)).text).toContain('Tap Add key or say connect')
})

it('offers to turn changes on before it tries one', async () => {
  const park = new ParkedConnectorAsks()
  const off = { host: { ...host, writesOn: () => false }, park }
  const { parked } = await run(request('Rename T-1', { verb: 'write' }), [], off)
  expect(parked?.hold).toEqual({ kind: 'writes_off' })
  // Turning the offer down snoozes it for this service and reason, so the same ask is then refused
  // without being parked. Both runs need the same park for that.
  park.drop(parked!.id, 'cancel')
  expect((await run(request('Rename T-1', { verb: 'write' }), [], off)).parked).toBeUndefined()
})

it('stops when the ask is cancelled', async () => {
  const cancel = new AbortController()
  const running = run(request('What is Ann working on?'), [], {}, cancel.signal)
  // The model's first turn never ends, so the abort after 100 ms is what ends the ask.
  setTimeout(() => cancel.abort(), 100)
  expect((await running).text).toBe('Stopped.')
})

it('parks an ask whose tool needs a new sign-in, and names the tool', async () => {
  const park = new ParkedConnectorAsks()
  const forTask: typeof host.forTask = (options) => ({
    ...host.forTask(options),
    // The tools are still listed as usual; only calling one fails, so the wall is met in the
    // middle of the ask and can name the tool.
    callFull: () => Promise.reject(new ReauthRequired()),
  })
  const deps = { host: { ...host, forTask }, park }
  for (const ask of ['how many issues are there', 'what is Ann working on']) {
    const { text } = await run(request(ask), [[use('list_issues')]], deps)
    expect(text).toMatch(/^Tracker needs you to sign in again/)
    expect(park.current()).toMatchObject({ ask, tool: 'tracker_list_issues' })
    // Empties the park so that the next round cannot pass on the ask kept by this one.
    park.dropAll('test')
  }
})

it('leaves an ask to another way when the model or the tools are missing, but never a change', async () => {
  // The model fails before any change was proposed, so the ask may be left to another way.
  const turn = () => Promise.reject(new Error('no credit'))
  await expect(run(request('What is new?'), [], { turn })).rejects.toThrow('error: no credit')
  const forTask: typeof host.forTask = (options) => ({
    ...host.forTask(options),
    definitions: async () => ({ tools: [], hot: [] }),
  })
  await expect(run(request('my issues'), [], { host: { ...host, forTask } })).rejects.toThrow(
    'no_tools: Tracker has no tools Jarn may use right now.',
  )
  let turns = 0
  const { text } = await run(request('Rename T-3', { verb: 'write' }), [], {
    async turn() {
      // The first turn proposes a change and the second fails. From then on the ask must end with
      // an answer, since another way could make the change a second time.
      if (turns++ > 0) throw new Error('no credit')
      const content = [use('save_issue', { id: 'T-3', title: 'New' })]
      return {
        content,
        stopReason: 'tool_use',
        model: 'm',
        usage: { inputTokens: 1, outputTokens: 1, costUsd: 0 },
      }
    },
  })
  expect(text).toMatch(/^I couldn't finish this\. I couldn't read the change back from Tracker/)
})

const printed = {
  ok: true as const,
  service: 'tracker',
  source: 'your Tracker CLI',
  dashboard: 'https://tracker.org',
}
/**
 * Stands for a way that has nothing to offer, so the next one is tried.
 */
const UNSEEN = { ok: false as const, service: 'tracker', reason: 'no-cli' as const }

// The last column counts turns of the model: one to put the tool's output into words, and none for
// Claude Code, whose text is used as it is.
it.each([
  ['the command-line tool', { ...printed, text: '[{"title":"Order chairs"}]' }, UNSEEN, 'One is open.', 1],
  ['Claude Code', UNSEEN, { ...printed, text: 'Claude says one.' }, 'Claude says one.', 0],
  ['neither, so that it offers to connect', { ...printed, text: '[]' }, UNSEEN, 'connected yet', 1],
])(
  'answers for a service without a connection through %s',
  async (_way, commandLine, claudeCode, text, turns) => {
    const look = createLookAnswer({
      commandLine: async () => commandLine,
      claudeCode: async () => claudeCode,
    })
    const deps = { host: { ...host, connections: () => [] }, look }
    // An empty list makes the model reply with the agreed words for "no answer", which sends the
    // look on to Claude Code and then to the offer to connect.
    const reply = commandLine.ok && commandLine.text === '[]' ? 'NOT THERE' : 'One is open.'
    const result = await run(request('What is open?'), [[say(reply)]], deps)
    expect(result.text).toContain(text)
    expect(result.turns).toHaveLength(turns)
    expect(result.parked === undefined).toBe(text !== 'connected yet')
  },
)

it('names the only open project when the ask speaks of "my project"', async () => {
  // The same name twice still counts as one open project, because the names are gathered in a set.
  const openProjects = async () => ['harbour', 'harbour']
  const { turns } = await run(request('How many issues does my project have?'), [[say('Two.')]], {
    openProjects,
  })
  // A named project rules out the direct read, so this count goes to the model and there is a
  // first turn to look at.
  expect(turns[0]!.goal).toContain('own project "harbour"')
})
