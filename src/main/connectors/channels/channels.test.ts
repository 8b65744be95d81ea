/*
 * Drives the connector ops from the pages' side: clients for the character, island and other pages
 * send over an in-memory link to handlers registered with a fake host. The asks that wait are kept
 * by the real `ParkedConnectorAsks`, so the tests see how connecting, allowing a hold and asking
 * anew act on one shared waiting ask. Replies are checked at the page, and effects at the mocks. A
 * table at the end checks which sentence the user gets for which failure.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { createIpcClient } from '../../../preload/client.ts'
import type { ConnectorConnection } from '../../../shared/connectors/connection.ts'
import { CONNECTORS_IPC } from '../../../shared/ipc/connectors.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { createMessageLink } from '../../ipc/message-link.testing.ts'
import { ParkedConnectorAsks } from '../asks/parked-asks.ts'
import { ConnectorAuthError } from '../contract/errors.ts'
import { connectorErrorText } from './error-text.ts'
import { type ConnectorIpcDeps, registerConnectorIpc } from './register-connector-ipc.ts'

const { connectors } = IPC_DOMAIN

// Lifting a hold writes a log line, which would clutter the test output.
beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}))

function setUp() {
  const link = createMessageLink()
  const connection = {
    id: 'c1',
    service: 'tracker',
    endpoint: 'https://mcp.tracker.com',
  } as ConnectorConnection
  // The host returns this very array, so a test can swap the connection by writing to its first
  // place.
  const connections = [connection]
  // Turning changes on asks for a new sign-in here, as `reconnect` repeats `enabled`.
  // `edgeExchangeReady` stays open until a test gives it a value.
  const host = {
    connections: () => connections,
    // `tokenExchange` is what makes the list ask whether the backend is ready.
    catalogEntries: () => [{ id: 'tracker', tokenExchange: 'jarn-edge' }],
    connect: vi.fn(async () => connection),
    disconnect: vi.fn(async () => {}),
    setWritesEnabled: vi.fn((_id: string, enabled: boolean) => ({ reconnect: enabled })),
    writesOn: () => true,
    approveChangedTools: vi.fn(async () => 2),
    toolStates: vi.fn(async () => ({ held: [], exposedCounts: new Map([['c1', 3]]) })),
    edgeExchangeReady: vi.fn(() => new Promise<boolean>(() => {})),
    forTask: () => ({ definitions: async () => ({ tools: [{ name: 'tracker_list' }], hot: [] }) }),
  }
  const parked = new ParkedConnectorAsks()
  const onResume = vi.fn()
  const views = vi.fn(() => [])
  // Settles only when its signal is aborted, so an ask keeps running until it is replaced or
  // cancelled.
  const runAsk = vi.fn(
    (_request: unknown, signal: AbortSignal) =>
      new Promise((_resolve, reject) =>
        signal.addEventListener('abort', () => reject(new Error('Stopped.'))),
      ),
  )
  const servers = { add: vi.fn() }
  registerConnectorIpc({
    messages: link.messages,
    host,
    parked,
    views,
    onResume,
    runAsk,
    servers,
    catalog: { isBuiltIn: () => true },
    // The same account as on the parked asks, which are expected to go on.
    account: async () => 'ann',
  } as unknown as ConnectorIpcDeps)
  const pageOf = (name: 'character' | 'island' | 'sketch') => createIpcClient(link.connectPage(name).endpoint)
  // Parks an ask whose identity is the connection `c1`, the one that `liftHold` compares with the
  // current connection.
  const park = (reason: 'signed_out' | 'writes_off' | 'changed_tools') =>
    parked.park({
      ask: 'Create an issue',
      service: 'tracker',
      name: 'Tracker',
      verb: 'write',
      reason,
      account: 'ann',
      identity: { id: 'c1', endpoint: connection.endpoint },
    })
  return {
    host,
    parked,
    park,
    onResume,
    views,
    runAsk,
    servers,
    connections,
    island: pageOf('island'),
    character: pageOf('character'),
    pageOf,
  }
}

it('lets the ask that waits for a service go on after the sign-in, once', async () => {
  const { island, host, park, onResume } = setUp()
  park('signed_out')
  // Fails just the first sign-in; the later ones fall back to the mock that succeeds.
  host.connect.mockRejectedValueOnce(new ConnectorAuthError('Sign-in timed out.', 'timeout'))
  const connect = () => island.invokeOp(connectors, CONNECTORS_IPC.connect, 'tracker')
  expect(await connect()).toEqual({ ok: false, error: 'Sign-in timed out.' })
  expect(onResume).not.toHaveBeenCalled()
  expect(await connect()).toEqual({ ok: true })
  // By now the ask has been taken, so this sign-in must not resume it again.
  await connect()
  // The op replies without waiting for the ask to resume, so the event may come after the reply.
  await soon.passes(() => expect(onResume).toHaveBeenCalledOnce())
  expect(onResume).toHaveBeenCalledWith(expect.objectContaining({ ok: true, ask: 'Create an issue' }))
})

it('turns changes on for a waiting ask, and off again when the sign-in for that fails', async () => {
  const { island, host, park, connections, onResume } = setUp()
  const allow = (id: string) => island.invokeOp(connectors, CONNECTORS_IPC.allowHold, id)
  const { id } = park('writes_off')
  // An id that isn't the waiting ask's is turned away before the host is touched.
  expect(await allow('park-other')).toMatchObject({ error: 'That request already closed. Ask me again.' })
  host.connect.mockRejectedValueOnce(new ConnectorAuthError('Sign-in was cancelled.', 'cancelled'))
  expect(await allow(id)).toEqual({ ok: false, error: 'Sign-in was cancelled.' })
  // The failed sign-in has to undo the switch: on for the attempt, then off again.
  expect(host.setWritesEnabled.mock.calls).toEqual([
    ['c1', true],
    ['c1', false],
  ])
  // The failure left the ask parked, so the same id can be allowed a second time.
  expect(await allow(id)).toEqual({ ok: true })
  await soon.passes(() => expect(onResume).toHaveBeenCalledWith(expect.objectContaining({ ok: true })))

  const changed = park('changed_tools')
  // A new connection to the same service is not the one that the ask was parked for, so `c2`
  // against `c1` counts as not connected.
  connections[0] = { ...connections[0]!, id: 'c2' }
  expect(await allow(changed.id)).toMatchObject({ error: 'Tracker is not connected any more.' })
  // Only a sign-in lifts `signed_out`. It is not a hold that the user can allow.
  expect((await allow(park('signed_out').id)).ok).toBe(false)
})

it('replaces a running ask with the same id, and drops the one that waits', async () => {
  const { character, parked, park, runAsk } = setUp()
  const ask = (changes = {}) =>
    character.invokeOp(connectors, CONNECTORS_IPC.ask, {
      id: 'a1',
      ask: 'How many issues?',
      service: 'tracker',
      verb: 'read' as const,
      ...changes,
    })
  // Parked first, to show that the two malformed asks below leave it alone and the first valid one
  // drops it.
  park('signed_out')
  expect(await ask({ verb: 'delete' })).toMatchObject({ detail: 'Malformed ask.', ms: 0 })
  // One character more than the 80 that an id may have.
  expect(await ask({ id: 'x'.repeat(81) })).toMatchObject({ reason: 'invalid' })
  expect(parked.current()).toBeDefined()

  const first = ask()
  // Sent before the first has ended and with the same id, which aborts the first.
  const second = ask()
  await expect(first).rejects.toThrow('Stopped.')
  expect(parked.current()).toBeUndefined()
  expect(runAsk.mock.lastCall![0]).toEqual({
    id: 'a1',
    ask: 'How many issues?',
    service: 'tracker',
    verb: 'read',
  })
  // True because the second `a1` was still running.
  expect(await character.invokeOp(connectors, CONNECTORS_IPC.cancelAsk, 'a1')).toBe(true)
  await expect(second).rejects.toThrow('Stopped.')
})

it('lists the services for an ask without waiting for their tools or the backend', async () => {
  const { character, host, views } = setUp()
  // The readiness promise never settles here, so the reply depends on the short limit for routing,
  // after which the backend counts as not ready.
  await character.invokeOp(connectors, CONNECTORS_IPC.list, { routing: true })
  expect(views).toHaveBeenCalledWith(expect.not.objectContaining({ toolCounts: expect.anything() }))
  expect(views).toHaveBeenCalledWith(
    expect.objectContaining({ edgeExchangeReady: false, includeSoon: false }),
  )
  // The tools are still being read, though the list doesn't wait for them.
  expect(host.toolStates).toHaveBeenCalled()
  host.edgeExchangeReady.mockResolvedValue(true)
  await character.invokeOp(connectors, CONNECTORS_IPC.list, { includeSoon: true })
  expect(views).toHaveBeenLastCalledWith(
    expect.objectContaining({ edgeExchangeReady: true, includeSoon: true, toolCounts: new Map([['c1', 3]]) }),
  )
})

it('adds one server at a time, and never repeats a pasted key', async () => {
  const { island, servers } = setUp()
  const add = (request: object) => island.invokeOp(connectors, CONNECTORS_IPC.addServer, request as never)
  // One character over the limit of 2048. The address is then treated as missing, hence this
  // sentence.
  expect(await add({ url: 'x'.repeat(2049) })).toMatchObject({ error: 'Type the server address.' })
  // Keeps the first server pending while the second is sent.
  const failing = Promise.withResolvers<unknown>()
  servers.add.mockReturnValue(failing.promise)
  const first = add({ url: 'https://a.com', secret: 'secret-123456', name: 5 })
  expect(await add({ url: 'https://b.com' })).toMatchObject({ error: 'Still adding the last server.' })
  failing.resolve({ ok: false, error: 'The key secret-123456 was refused.', field: 'key' })
  // The service's message repeats the key, and the page must get it redacted, with `field` kept.
  expect(await first).toEqual({ ok: false, error: 'The key [key-redacted] was refused.', field: 'key' })
  // The name 5 is no text, so it is left out without failing the request.
  expect(servers.add).toHaveBeenCalledWith({ url: 'https://a.com', secret: 'secret-123456' })
})

it('refuses the other pages', async () => {
  const { pageOf, character } = setUp()
  // `sketch` is no page that shows services, and `editWrite` below is for the island alone, so
  // even the character page is refused.
  await expect(pageOf('sketch').invokeOp(connectors, CONNECTORS_IPC.connect, 'tracker')).rejects.toThrow(
    'may not call',
  )
  await expect(character.invokeOp(connectors, CONNECTORS_IPC.editWrite, 'card', [])).rejects.toThrow(
    'may not call',
  )
})

// A message is shown as it is only if it reads as a sentence. "Unexpected token < in JSON" starts
// with a capital but lacks the mark at its end, so the general text takes its place.
it.each<[unknown, string]>([
  [new TypeError('fetch failed'), 'Jarn could not reach the service. Try again in a moment.'],
  [
    new DOMException('The operation was aborted.', 'AbortError'),
    'The service took too long to answer. Try again.',
  ],
  [new Error('Unexpected token < in JSON'), 'Jarn could not reach the service. Try again in a moment.'],
  [new Error('That service is not connected.'), 'That service is not connected.'],
  [undefined, 'That did not work. Try again.'],
])('shows the user a sentence for %s', (error, text) => {
  expect(connectorErrorText(error)).toBe(text)
})
