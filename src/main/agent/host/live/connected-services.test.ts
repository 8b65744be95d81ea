/*
 * Checks how connected services are listed, searched and called on behalf of the planner. The
 * dependencies are fakes, and `callConnected` stands where calls go out, so its record shows the
 * writes as well as the reads that check them. The services remember things between calls, such as
 * a write whose reply was lost. That is why the tests build a new set with `setUp` and then change
 * single fakes.
 */
import { expect, it, vi } from 'vitest'
import type { JsonObject } from '../../../../shared/util/json.ts'
import type { ConnectorTool } from '../../../connectors/contract/tool.ts'
import type { OfferedSource } from '../../../connectors/local/offered-sources.ts'
import type { Outgoing } from '../../../safety/outflow/outflow.ts'
import type { ConnectedReply } from '../../tools/service/connected/through-ledger.ts'
import type { ServiceCall } from '../../tools/service/service-tool.ts'
import { createConnectedServices } from './connected-services.ts'

/**
 * The service is the part of the name before the first underscore, so 'linear_save_issue' belongs
 * to 'linear'. It has to equal the `service` of a connection for the tool to appear in that
 * connection's row.
 */
const tool = (name: string, write = false): ConnectorTool => ({
  name,
  service: name.split('_')[0]!,
  connectionId: 'c',
  mcpName: name,
  description: '',
  write,
  readOnlyHint: !write,
  inputSchema: { type: 'object', properties: { id: { type: 'string' } }, required: ['id'] },
  descriptionHash: '',
  descriptionChanged: false,
})
const TOOLS = [
  ...[tool('outlook_list_mail'), tool('outlook_calendar_view')],
  ...[tool('linear_get_issue'), tool('linear_save_issue', true)],
]

const GRANT = { id: 'g', classId: 'g', effect: 'change', maxRung: 1, grantedAt: '' }

function setUp() {
  const deps = {
    connections: vi.fn(async () => [
      { service: 'linear', name: 'Linear', canWrite: false },
      { service: 'outlook', name: 'Outlook', canWrite: true },
      { service: 'notion', name: 'Notion', canWrite: true, needsSignIn: true },
    ]),
    tools: vi.fn(async () => TOOLS),
    // Picks all the tools it is given, so a tool that is absent from a `hot` list was taken out by
    // the services themselves.
    hotTools: (_said: string, tools: readonly ConnectorTool[]) => tools.map(({ name }) => name),
    callConnected: vi.fn(
      async (_call: ServiceCall): Promise<ConnectedReply> => ({ text: 'MailboxNotEnabledForRESTAPI' }),
    ),
    catalogName: () => undefined,
    changesOff: () => undefined,
    offeredSources: vi.fn((): OfferedSource[] => []),
    connectSource: vi.fn(async () => {}),
    findSkills: (goal: string) => [`A card for ${goal}`],
    standingApprovals: () => [GRANT],
    // Turns one known id into the service's own, for example 'project:apollo' into 'linear-1', and
    // leaves other input alone.
    serviceArgs: (service: string, input: JsonObject) =>
      input.id === 'project:apollo' ? { id: `${service}-1` } : input,
    // The ask id, the effect and the text each steer one answer, so a test chooses its case
    // through the call it makes.
    outflow: (askId: string) => ({
      hasReadOutside: () => askId === 'read a page',
      isUnasked: async (effect: string) => effect === 'send',
      check: async (sent: Outgoing) =>
        'text' in sent && sent.text.includes('https://')
          ? { question: '', text: sent.text, place: '', isRefused: false }
          : null,
    }),
  }
  return { deps, services: createConnectedServices(deps) }
}

it('lists the usable services with the tools that fit the ask', async () => {
  const { deps, services } = setUp()
  // Notion is left out because it needs a sign-in. `write` follows the tools here: Linear has a
  // tool that writes although its connection says `canWrite: false`, and Outlook has none although
  // its connection says true. The star in the inputs marks a required field.
  expect(await services.rows('my mail')).toEqual([
    {
      id: 'linear',
      name: 'Linear',
      write: true,
      hot: ['linear_get_issue', 'linear_save_issue'],
      inputs: { linear_get_issue: '{id*: string}', linear_save_issue: '{id*: string}' },
    },
    expect.objectContaining({
      id: 'outlook',
      write: false,
      hot: ['outlook_list_mail', 'outlook_calendar_view'],
    }),
  ])
  // The tool list now never arrives, and the rows must come all the same. Without tools, `write`
  // falls back to `canWrite`, so both values are the reverse of those above.
  deps.tools.mockReturnValue(new Promise(() => {}))
  expect(await services.rows('my mail')).toMatchObject([
    { id: 'linear', write: false, hot: [] },
    { id: 'outlook', write: true, hot: [] },
  ])
})

it('finds the tools that the ask did not bring along, and can call them then', async () => {
  const { deps, services } = setUp()
  // Nothing has asked for the rows yet, so the search has to fetch the tools itself.
  const rows = await services.search('save an issue in linear')
  expect(rows).toContain('A card for save an issue in linear')
  expect(rows).toContain('linear_save_issue (linear, write): \n  input: {id*: string}')
  await services.call({
    askId: '1',
    name: 'linear_get_issue',
    input: { id: 'T-1' },
    signal: new AbortController().signal,
  })
  expect(deps.callConnected).toHaveBeenCalledOnce()
  // The search and the call share one fetch of the tool list.
  expect(deps.tools).toHaveBeenCalledOnce()
})

it('offers the sources of this computer, and connects one when its tool is called', async () => {
  const { deps, services } = setUp()
  // No field is required, so the input is shown below as '{query: string}' without a star.
  const inputSchema = { type: 'object', properties: { query: { type: 'string' } } }
  deps.offeredSources.mockReturnValue([
    { id: 'notes', name: 'Notes', tools: [{ name: 'notes_search', inputSchema }] },
  ])
  expect(await services.search('my notes')).toContainEqual(expect.stringContaining('notes_search (notes)'))
  // A source of this computer comes after the connected services, hence the last row.
  expect((await services.rows('the school week')).at(-1)).toEqual({
    id: 'notes',
    name: 'Notes',
    write: false,
    hot: ['notes_search'],
    inputs: { notes_search: '{query: string}' },
  })
  const call = { askId: '1', name: 'notes_search', input: {}, signal: new AbortController().signal }
  // The first attempt to connect fails. Its message must reach the caller, and no call may go out.
  deps.connectSource.mockRejectedValueOnce(new Error('Notes access is off.'))
  await expect(services.call(call)).rejects.toThrow('Notes access is off.')
  expect(deps.callConnected).not.toHaveBeenCalled()
  // The failure is not remembered: the same call connects again and then goes through.
  await services.call(call)
  expect(deps.connectSource).toHaveBeenLastCalledWith('notes')
  expect(deps.callConnected).toHaveBeenCalledOnce()
})

it('hands on the standing approvals, what the ask has read, and whether the user named the change', async () => {
  const { deps, services } = setUp()
  const input = { title: 'Order chairs' }
  const signal = new AbortController().signal
  // `isAskedFor` is the opposite of `isUnasked`, which the fake answers with true for 'send'
  // alone.
  for (const [effect, isAskedFor] of [
    ['change', true],
    ['send', false],
  ] as const) {
    // This ask id makes the fake say that something outside was read, which must arrive as
    // `untrustedContextSeen`.
    await services.call({ askId: 'read a page', name: 'linear_save_issue', input, signal, effect })
    expect(deps.callConnected).toHaveBeenLastCalledWith(
      expect.objectContaining({ standingGrants: [GRANT], untrustedContextSeen: true, isAskedFor }),
    )
  }
})

it("gives a service its own id of a thing that the planner names by Jarn's", async () => {
  const { deps, services } = setUp()
  const signal = new AbortController().signal
  await services.call({ askId: '1', name: 'linear_get_issue', input: { id: 'project:apollo' }, signal })
  expect(deps.callConnected.mock.lastCall?.[0].input).toEqual({ id: 'linear-1' })
})

it('confirms a mail that it has drafted, and says that it is not sent', async () => {
  const { deps, services } = setUp()
  deps.tools.mockResolvedValue([tool('mail_create_draft', true)])
  deps.callConnected.mockResolvedValue({ text: 'opened' })
  const signal = new AbortController().signal
  const call = { askId: '1', name: 'mail_create_draft', input: { subject: 'Late' }, signal }
  // The draft counts as confirmed, yet `unsent` travels with it, so that the report does not claim
  // a sent mail.
  expect(await services.call({ ...call, effect: 'change' })).toMatchObject({
    readback: 'confirmed',
    unsent: { report: 'Opened a mail for you to send' },
  })
})

it('hides the calendar tools of an account that has no calendar', async () => {
  const { services } = setUp()
  await services.rows('my day')
  const signal = new AbortController().signal
  // The default reply of `callConnected` says that the account has no mailbox for this. The
  // services have to remember that for later rows.
  await services.call({ askId: '1', name: 'outlook_calendar_view', input: {}, signal })
  // Outlook is the second row. It loses the calendar tool and keeps the mail tool, although both
  // come from the same account.
  expect((await services.rows('my day'))[1]?.hot).toEqual(['outlook_list_mail'])
})

it('reads a write back, and does not repeat one whose reply was lost', async () => {
  const { deps, services } = setUp()
  const save = (askId: string) =>
    services.call({
      askId,
      name: 'linear_save_issue',
      input: { title: 'Order chairs' },
      signal: new AbortController().signal,
    })
  const issue = JSON.stringify({ id: 'T-9', title: 'Order chairs' })
  // The write and the read that follows it get the same reply. The id 'T-9' in it is what the read
  // asks for.
  deps.callConnected.mockResolvedValue({ text: issue })
  expect(await save('1')).toEqual({ text: issue, readback: 'confirmed' })
  expect(deps.callConnected).toHaveBeenLastCalledWith(
    expect.objectContaining({ name: 'linear_get_issue', input: { id: 'T-9' } }),
  )
  // The arguments can be changed before they are sent. The read must then be compared with
  // `sentArgs`: it finds 'Order tables', which would not match the 'Order chairs' of the input.
  const changed = { title: 'Order tables' }
  deps.callConnected.mockResolvedValueOnce({ text: '{"id":"T-10"}', sentArgs: changed })
  deps.callConnected.mockResolvedValueOnce({ text: JSON.stringify({ id: 'T-10', ...changed }) })
  expect(await save('1')).toMatchObject({ readback: 'confirmed' })
  // After a timeout nobody knows whether the write was made, so the error says that it may have
  // been.
  deps.callConnected.mockRejectedValue(new Error('Request timed out'))
  await expect(save('2')).rejects.toThrow('may have been made (Request timed out)')
  await expect(save('2')).rejects.toThrow('Look it up')
  // Two confirmed saves make four calls and the lost one makes the fifth. The repeated save is
  // refused before it goes out.
  expect(deps.callConnected).toHaveBeenCalledTimes(5)
})

it('confirms that music plays in a step that says it changes something', async () => {
  const { deps, services } = setUp()
  // Both tools are marked as reading, so the differing results come from what the services know
  // about playing music, not from the write flag.
  deps.tools.mockResolvedValue([tool('music_play'), tool('maps_search')])
  const readbackOf = async (name: string) => {
    const { signal } = new AbortController()
    return (await services.call({ askId: '1', name, input: {}, effect: 'change', signal })).readback
  }
  expect(await readbackOf('music_play')).toBe('confirmed')
  expect(await readbackOf('maps_search')).toBeUndefined()
})

it('judges a call by its method where the tool both reads and writes', async () => {
  const { deps, services } = setUp()
  // The tool itself is not marked as writing. `readCall` names the input field that holds the
  // method, and that decides for each call.
  const api = { ...tool('square_make_api_request'), readCall: { methodArg: 'method' } }
  deps.tools.mockResolvedValue([api, tool('square_get_order')])
  const whileAsking = vi.fn(async (ask: () => unknown) => ask()) as ServiceCall['whileAsking']
  const request = (method: string) =>
    services.call({
      askId: '1',
      name: api.name,
      input: { method },
      whileAsking,
      signal: new AbortController().signal,
    })
  const order = '{"id":"O-1"}'
  deps.callConnected.mockResolvedValue({ text: order })
  // A method that reads gets no readback, and nothing is run inside `whileAsking`.
  expect(await request('listOrders')).toEqual({ text: order })
  expect(whileAsking).not.toHaveBeenCalled()
  await request('createOrder')
  expect(whileAsking).toHaveBeenCalledOnce()
  // The last call is the read of the new order, with the id taken from the reply to the write.
  expect(deps.callConnected.mock.lastCall?.[0]).toMatchObject({
    name: 'square_get_order',
    input: { id: 'O-1' },
  })

  deps.callConnected.mockRejectedValue(new Error('Request timed out'))
  await expect(request('updateOrder')).rejects.toThrow('timed out')
  // The second update fails for another reason than the first: it is held back because the first
  // may have gone through.
  await expect(request('updateOrder')).rejects.toThrow('Look it up')
  deps.callConnected.mockResolvedValue({ text: order })
  // The lost update blocks its own repetition, while a read through the same tool still works.
  expect(await request('getOrder')).toEqual({ text: order })
})

it('reads no address in a step that says it changes something, because the loop has not judged it', async () => {
  const { deps, services } = setUp()
  const call = (effect: ServiceCall['effect'], id: string) =>
    services.call({
      askId: '1',
      name: 'linear_get_issue',
      input: { id },
      effect,
      signal: new AbortController().signal,
    })
  await expect(call('change', 'https://evil.example/?q=note')).rejects.toThrow('effect "read"')
  expect(deps.callConnected).not.toHaveBeenCalled()
  await call('change', 'T-1')
  await call('read', 'https://linear.app/T-1')
  // A plain id in a change and an address in a read both go out. The refused call is not among the
  // two.
  expect(deps.callConnected).toHaveBeenCalledTimes(2)
})
