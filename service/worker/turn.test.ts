/*
 * Runs worker turns through the service's HTTP endpoint against a practice model. A test queues
 * the replies the model shall give, takes a turn, and then checks both what the caller receives
 * and what the model was sent. The number of queued replies matters: a turn that repairs a call
 * uses two, so a reply too few or too many would shift the ones after it.
 */
import { expect, it } from 'vitest'
import type { QueuedReply } from '../../practice/model/replies.ts'
import { serviceForTests } from '../../practice/service/service.testing.ts'
import type { WorkerTurnRequest, WorkerTurnResponse } from '../../src/shared/backend/protocol/worker-turn.ts'
import { parseCrewPlan } from '../../src/shared/crews/plan-tool.ts'
import { MEMORY_REFERENCE_HEAD } from '../../src/shared/tasks/memory-reference.ts'
import { CREW_ANSWER_PROMPT, CREW_PLAN_PROMPT } from '../prompts/crew-lead.ts'

const service = serviceForTests()
const GOAL = 'run npm test'
const TOOLS = ['run_command', 'write_file', 'ask_user']
/**
 * Differs from the order in TOOLS on purpose: the turn sends its tools in the order of the worker
 * tool table, whatever order the request names them in.
 */
const TOOLS_IN_ORDER = ['write_file', 'run_command', 'ask_user']

/**
 * Takes a turn with a plain default request. Members of `more` come last in the body and replace
 * the defaults whole, so `tools: []` leaves no own tools. The reply is cast without a check, and
 * for a refused turn it holds a message instead of content.
 */
async function turn(more: Partial<WorkerTurnRequest> = {}) {
  const messages = [{ role: 'user' as const, content: `${GOAL}\n\nProject root: /copy.` }]
  const response = await service.call('/functions/v1/desktop-worker-turn', {
    token: await service.token(),
    body: { taskId: 't', goal: GOAL, tools: TOOLS, messages, ...more } satisfies WorkerTurnRequest,
  })
  return { status: response.status, reply: (await response.json()) as WorkerTurnResponse }
}

it('offers the tools of the run and returns the calls with their cost', async () => {
  const { reply } = await turn()
  expect(reply).toMatchObject({
    stopReason: 'tool_use',
    content: [
      { type: 'thinking' },
      { type: 'tool_use', name: 'run_command', input: { command: 'npm', args: ['test'] } },
    ],
  })
  expect(reply.usage.costUsd).toBeGreaterThan(0)
  const [request] = service.model.requests('worker')
  // The request named run_command first, so this fails if the tools are passed on as they came.
  expect(request!.body.tools.map(({ name }) => name)).toEqual(TOOLS_IN_ORDER)
})

it('describes only what the run has', async () => {
  const promptOf = async (more: Partial<WorkerTurnRequest>) => {
    // Both turns of this test are recorded in one list, so the latest request is the one that
    // belongs to this call.
    await turn(more)
    return service.model.requests('worker').at(-1)!.system
  }
  // The smallest connected tool: a name and an empty object schema.
  const search = { name: 'mail_search', input_schema: { type: 'object' as const } }
  const services = await promptOf({ tools: [], connectorTools: [search] })
  expect(services).toContain('# Connected services')
  expect(services).not.toContain('# The project')
  const project = await promptOf({ instructionBundle: { files: [{ path: 'AGENTS.md', text: 'Use tabs.' }] } })
  // The s flag lets the dot cross line breaks, so other text may stand between the heading and the
  // file.
  expect(project).toMatch(/# The project\n.*## AGENTS.md\nUse tabs\./s)
  expect(project).not.toContain('# Connected services')
})

it('lets the model server cache the conversation, but not the memories that only this turn has', async () => {
  const text = (value: string) => ({ type: 'text', text: value })
  await turn({
    messages: [{ role: 'user', content: [text(GOAL), text(`${MEMORY_REFERENCE_HEAD}\nlikes tabs`)] }],
  })
  const [message] = service.model.requests('worker')[0]!.body.messages
  // Of two blocks the last is the memory reference, so the mark goes to index 2 - 2 = 0. A mark on
  // the reference would cache a text that the next turn does not repeat there.
  expect(message!.content.map(({ cache_control: mark }) => mark !== undefined)).toEqual([true, false])
})

// Each row gives the model's text, the report that remains, the success and what is left. The rows
// cover markdown around the brackets, capitals, a trailing full stop and line break, and a line
// without a reason, which leaves nothing to do. In the last two rows the brackets are not a last
// line of their own, so the text must stay as it is.
it.each([
  ['There is no such file.\n\n[done]', 'There is no such file.', 'done', undefined],
  [
    'I drafted two of five.\n**[Partly done: open]** write the other three.\n',
    'I drafted two of five.',
    'partial',
    { what: 'write the other three', why: 'open' },
  ],
  [
    'Sign in first.\n[not done: user] sign in to `gh`',
    'Sign in first.',
    'failed',
    { what: 'sign in to `gh`', why: 'user' },
  ],
  ['I found one of two.\n[partly done]', 'I found one of two.', 'partial', undefined],
  ['The list says [not done] twice.', 'The list says [not done] twice.', undefined, undefined],
  ['The list:\n[done]\nMilk and bread.', 'The list:\n[done]\nMilk and bread.', undefined, undefined],
])(
  'reads from the last line of the report %j whether the goal is reached and what is left',
  async (text, report, success, left) => {
    service.model.queue({ kind: 'worker', text })
    const { reply } = await turn()
    expect(reply.content.at(-1)).toEqual({ type: 'text', text: report })
    expect([reply.success, reply.left]).toEqual([success, left])
  },
)

it('asks once more for a call that its tool could not read', async () => {
  // The first input lacks `command`, so it fails the tool's schema. The second reply answers the
  // repair request.
  service.model.queue(
    { kind: 'worker', calls: [{ name: 'run_command', input: { program: 'ls' } }] },
    { kind: 'worker', calls: [{ name: 'run_command', input: { command: 'ls' } }] },
  )
  const { reply } = await turn()
  expect(reply.content.at(-1)).toMatchObject({ input: { command: 'ls' } })
  // The last request is the repair. It must name the missing member, or the model could not tell
  // what to correct.
  const repair = service.model.requests('worker').at(-1)!
  expect(repair.text).toContain('command')
  expect(repair.text).toContain('Write your whole reply again')
})

it('shows the model a form of each connected tool that its server accepts, and returns calls with the real names', async () => {
  // One schema object serves all fields, so `team` has the same form in both alternatives and is
  // merged into one.
  const text = { type: 'string' }
  const connectorTools = [
    {
      name: 'list_messages',
      input_schema: {
        type: 'object' as const,
        properties: { 'DateSent<': text, 'DateSent>': text, span: { type: 'array', items: [text, text] } },
        required: ['DateSent<'],
      },
    },
    {
      name: 'find_issue',
      input_schema: {
        type: 'object' as const,
        properties: { limit: text },
        anyOf: [
          { properties: { id: text, team: text }, required: ['id', 'team'] },
          { properties: { title: text, team: text }, required: ['title', 'team'] },
        ],
      },
    },
  ]
  // The model answers with the shown names. Both real names become "DateSent_" once the last
  // character is replaced, so the second gets the suffix "_2".
  const calls = [{ name: 'list_messages', input: { DateSent_: '2026-12-30', DateSent__2: '2026-12-01' } }]
  // One reply for each of the two turns in this test.
  service.model.queue({ kind: 'worker', calls }, { kind: 'worker', calls })
  const { reply } = await turn({ connectorTools })
  expect(reply.content.at(-1)).toMatchObject({
    input: { 'DateSent<': '2026-12-30', 'DateSent>': '2026-12-01' },
  })
  // Connected tools come after the worker's own, so the last two are the ones given here.
  const [, find] = service.model.requests('worker')[0]!.body.tools.slice(-2)
  // Only `team` is required by both alternatives. `id` and `title` are each required by one, so
  // they become optional.
  expect(find!.input_schema).toMatchObject({
    properties: { limit: text, id: text, title: text, team: text },
    required: ['team'],
  })

  // The second turn sends the call back as the caller knows it, with the real names, followed by
  // its result.
  const result = { type: 'tool_result', tool_use_id: reply.content.at(-1)!.id, content: '[]' }
  const content = reply.content.slice(-1)
  await turn({
    connectorTools,
    messages: [
      { role: 'user', content: GOAL },
      { role: 'assistant', content },
      { role: 'user', content: [result] },
    ],
  })
  // Message 1 is the assistant's, and its only block is the call. The model must see its own
  // earlier wording again, or the call would not fit the tool's schema.
  expect(service.model.requests('worker').at(-1)!.body.messages[1]!.content[0]!.input).toEqual(
    calls[0]!.input,
  )
})

it('leaves out a connected tool that the model server refuses by its place', async () => {
  // Both tools have the same schema, so only the name can be the reason for the refusal.
  const tool = (name: string) => ({ name, input_schema: { type: 'object' as const } })
  const { status } = await turn({ connectorTools: [tool('search the mail'), tool('mail_read')] })
  expect(status).toBe(200)
  const [refused, accepted] = service.model.requests('worker')
  // Three own tools and two connected ones. The second request has four, without the one that was
  // refused.
  expect(refused!.body.tools).toHaveLength(5)
  expect(accepted!.body.tools.map(({ name }) => name)).toEqual([...TOOLS_IN_ORDER, 'mail_read'])
  expect(service.log.join()).toContain('"search the mail" is left out')
})

it.each<[string, QueuedReply, number, string]>([
  ['declined', { text: 'I will help you to', stop: 'refusal' }, 422, 'The model declined this request.'],
  ['was cut off by a full context', { calls: [], stop: 'model_context_window_exceeded' }, 413, 'too long'],
])('uses nothing of a reply that %s', async (_, reply, status, message) => {
  // Each row overrides the kind's default reply with its own stop reason, and the turn must end in
  // a message with that row's status.
  service.model.queue({ kind: 'worker', ...reply })
  expect(await turn()).toMatchObject({ status, reply: { message: expect.stringContaining(message) } })
})

it('returns no call whose input is not whole', async () => {
  // The name belongs to a connected tool, so there is no worker tool schema to fail, and only the
  // broken JSON can cause the repair.
  const broken: QueuedReply = {
    kind: 'worker',
    calls: [{ name: 'mail_trash', input: { id: 'a message of last year' } }],
    breaksOff: true,
  }
  const connectorTools = [{ name: 'mail_trash', input_schema: { type: 'object' as const } }]
  // Two replies for each turn: the first turn gets a whole call on its second try, while the
  // second turn gets a broken one twice and ends with 502.
  service.model.queue(broken, { ...broken, breaksOff: false }, broken, broken)
  expect((await turn({ connectorTools })).reply.content.at(-1)).toMatchObject(broken.calls![0]!)
  expect((await turn({ connectorTools })).status).toBe(502)
})

it('passes on what the model says beside its calls', async () => {
  const calls = [{ name: 'run_command', input: { command: 'ls' } }]
  service.model.queue({ kind: 'worker', text: 'First I look around.', calls })
  // The lists must be equally long, so this also shows that no further block is returned.
  expect((await turn()).reply.content).toMatchObject([{ thinking: 'First I look around.' }, calls[0]])
})

it('passes on that the model is overloaded', async () => {
  service.model.queue({ kind: 'worker', status: 529 })
  // The model's 529 reaches the caller as 503.
  expect((await turn()).status).toBe(503)
})

it('has the lead of a crew plan with one tool, and write its answer without any', async () => {
  const crewId = 'c'
  const messages = [{ role: 'user' as const, content: 'compare Larch and Elm, and build a prototype' }]
  // The list of tools is empty, yet the lead gets its planning tool, because the role decides and
  // not the list.
  const { reply } = await turn({
    tools: [],
    messages,
    crew: { role: 'lead_plan', crewId, surfaces: ['terminal'] },
  })
  expect(parseCrewPlan(reply.content)?.workers).toHaveLength(3)
  const [plan] = service.model.requests('crew_plan')
  expect(plan!.body.tools.map(({ name, description }) => [name, description])).toEqual([
    ['crew_plan', 'Starts the workers. Surfaces on this computer: terminal.'],
  ])
  await turn({ tools: [], messages, crew: { role: 'lead_synthesis', crewId } })
  const [answer] = service.model.requests('text')
  // Equality, not containment: without an instruction bundle nothing may be added to either
  // prompt.
  expect([plan!.system, answer!.system]).toEqual([CREW_PLAN_PROMPT, CREW_ANSWER_PROMPT])
})
