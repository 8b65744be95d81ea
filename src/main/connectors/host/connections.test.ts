/*
 * Checks how Connections signs services in and out and what that leaves behind, with a real
 * ConnectorStore over a temporary folder and fakes for sign-in, key checks, revocation and
 * sessions. Each setUp call builds its own set and hands back the fakes, so a test can choose what
 * the next sign-in gives and see what was revoked or closed. The store learns its owner through a
 * function, so a test switches the user by changing account.id while all objects stay the same.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import type { Secrets } from '../../../platform/secrets.ts'
import type { ConnectorCatalogEntry } from '../../../shared/connectors/catalog-entry.ts'
import { createKeyValueStores } from '../../storage/key-value-store.ts'
import { createCatalog } from '../catalog/connector-catalog.ts'
import { ConnectorAuthError } from '../contract/errors.ts'
import type { LocalSources } from '../contract/local-sources.ts'
import type { SignedIn, SignInRequest } from '../contract/sign-in.ts'
import { Connections } from './connections.ts'
import { ConnectorStore } from './connector-store.ts'

/**
 * The changes go last and replace single defaults, so each entry below shows just what sets it
 * apart.
 */
const entry = (id: string, changes: Partial<ConnectorCatalogEntry> = {}): ConnectorCatalogEntry => ({
  id,
  name: id,
  icon: 'mcp',
  group: 'planning',
  endpoint: `https://mcp.${id}.com/mcp`,
  authModes: ['cimd', 'dcr'],
  ...changes,
})
/**
 * Only the tracker has a second endpoint for reading. Files is always on, so it turns up in lists
 * that no test has connected it to.
 */
const ENTRIES = [
  entry('tracker', { readOnlyEndpoint: 'https://mcp.tracker.com/readonly' }),
  entry('calendar'),
  entry('mail', { authModes: ['registered'] }),
  entry('host', { authModes: ['static'] }),
  entry('notes', { authModes: ['local'], local: true }),
  entry('files', { authModes: ['local'], local: true, alwaysOn: true }),
]

/**
 * The refresh token is made from the access token, so a test can tell which sign-in it came from:
 * "first" brings "first-refresh".
 */
const signedIn = (accessToken: string): SignedIn => ({
  tokens: { accessToken, refreshToken: `${accessToken}-refresh`, tokenType: 'Bearer' },
  connection: { authMode: 'dcr', clientId: 'jarn', scopes: ['read'] },
})

function setUp({ hasLocalSources = true } = {}) {
  const folder = tempFolder()
  const secrets = {
    available: vi.fn(() => true),
    // Not readable in the file, as with the system's own.
    seal: (text: string) => Buffer.from(text).map((byte) => byte ^ 255),
    // Flipping all bits twice gives the same bytes back: "a" is 97, goes into the file as 158 and
    // comes out as 97.
    unseal: (sealed: Uint8Array) => Buffer.from(sealed.map((byte) => byte ^ 255)).toString(),
  } satisfies Secrets
  // An object, so that a test can change the id after the store was built.
  const account = { id: 'ada' }
  const values = createKeyValueStores(folder).open('connectors')
  const store = new ConnectorStore({ values, secrets, owner: () => account.id })
  const session = () => ({ listTools: vi.fn(), callTool: vi.fn(), close: vi.fn(async () => {}) })
  const sessions: ReturnType<typeof session>[] = []
  const events: unknown[][] = []
  const deps = {
    store,
    catalog: createCatalog(ENTRIES, () => [
      entry('customopen', { origin: 'custom', authModes: ['none'] }),
      entry('customsecret', { origin: 'custom' }),
    ]),
    ...(hasLocalSources && { local: { enable: async () => {} } as unknown as LocalSources }),
    vendors: new Map(),
    keys: {
      check: vi.fn(async (_entry: ConnectorCatalogEntry, pasted: string) => ({ secret: pasted })),
      revoke: vi.fn(async () => true),
    },
    signIn: vi.fn(async ({ onMode }: SignInRequest) => {
      // Names the mode before the tokens arrive. A sign-in that fails without this call is
      // reported with the mode "unknown".
      onMode('dcr')
      return signedIn('first')
    }),
    revokeToken: vi.fn(async () => {}),
    openSession: vi.fn(() => {
      // Kept in the order of opening, so a test can tell the closed session from the one that took
      // its place.
      sessions.push(session())
      return sessions.at(-1)!
    }),
    openBrowser: async () => {},
    openCallback: vi.fn(),
    fetchFor: () => fetch,
    track: (event: string, properties: object) => void events.push([event, properties]),
  }
  // Reads the raw file, past the store that would unseal the tokens.
  const file = () => readFileSync(join(folder, 'connectors.json'), 'utf8')
  return { connections: new Connections(deps), deps, store, secrets, sessions, events, file, account }
}

it('keeps the id, the last use and the accepted tools when the user signs in again', async () => {
  const { connections, deps, store, sessions, file } = setUp()
  const first = await connections.connect('tracker')
  // Without options the read-only endpoint is chosen. The second sign-in passes readOnly: false
  // and moves the same connection to the full one.
  expect(first).toMatchObject({ readOnly: true, endpoint: 'https://mcp.tracker.com/readonly' })
  // Set by hand, so that the second sign-in has something to keep.
  connections.patch(first.id, { lastUsedAt: 5, needsReauth: true })
  connections.acceptToolHash(first.id, 'list', 'abc')
  connections.session(first)
  const generation = connections.generation(first.id)

  deps.signIn.mockResolvedValue(signedIn('second'))
  const second = await connections.connect('tracker', { readOnly: false })
  expect(second).toMatchObject({ id: first.id, lastUsedAt: 5, endpoint: 'https://mcp.tracker.com/mcp' })
  expect(connections.connections()[0]).toMatchObject(second)
  expect(connections.acceptedTools(first.id)).toEqual({ list: 'abc' })
  expect(store.loadTokens(first.id)).toMatchObject({ accessToken: 'second' })
  // The store has just returned this token in clear, so its absence here shows that it was sealed
  // on the way to the disk.
  expect(file()).not.toContain('second')
  // The session was opened before the new sign-in, so it must not live on. It is closed, the
  // generation rises, and the next request for a session opens another.
  expect(sessions[0]!.close).toHaveBeenCalled()
  expect(connections.generation(first.id)).toBeGreaterThan(generation)
  expect(connections.session(second)).toBe(sessions[1])
})

it('revokes the tokens at a disconnect, and a refresh that ends later brings nothing back', async () => {
  const { connections, deps, store } = setUp()
  const { id } = await connections.connect('tracker')
  // Held from before the disconnect, as a refresh that is still under way would hold them.
  const tokens = store.loadTokens(id)!
  await connections.disconnect(id)
  expect(deps.revokeToken).toHaveBeenCalledWith(expect.objectContaining({ id }), 'first-refresh')
  // The second argument is what the refresh started from. Once that is no longer stored, the
  // result is false and the late tokens are not written.
  expect(store.replaceTokens(id, tokens, { ...tokens, accessToken: 'late' })).toBe(false)
  expect(store.loadTokens(id)).toBeNull()

  const again = await connections.connect('tracker')
  deps.signIn.mockResolvedValue(signedIn('second'))
  // The same rule after a new sign-in: the old tokens can neither be replaced nor mark the
  // connection as signed out. Only the tokens now stored can do that, as the last two lines show.
  const old = store.loadTokens(again.id)!
  await connections.connect('tracker')
  store.markSignedOut(again.id, old)
  expect(store.replaceTokens(again.id, old, old)).toBe(false)
  expect(store.get(again.id)?.needsReauth).toBeUndefined()
  store.markSignedOut(again.id, store.loadTokens(again.id))
  expect(store.get(again.id)?.needsReauth).toBe(true)
})

// The number is how many revocations the first disconnect makes. With the same client, account and
// revocation endpoint on both connections it makes none, and the second disconnect makes the one
// that was held back. A row that changes the account or the client gets one at each disconnect.
it.each([
  ['leaves a consent that another connection still needs', {}, 0],
  ['revokes the consent of another person', { account: 'bob@example.com' }, 1],
  ['revokes the consent of another client', { clientId: 'other' }, 1],
])('%s at a disconnect', async (_name, other, revocations) => {
  const { connections, deps } = setUp()
  const consent = {
    clientId: 'jarn',
    account: 'ada@example.com',
    revocationEndpoint: 'https://auth.example/revoke',
  }
  // Counts for one connect only, so it has to be called again before the next.
  const signInAs = (fields: object) =>
    deps.signIn.mockResolvedValueOnce({
      ...signedIn('first'),
      connection: { authMode: 'cimd', scopes: [], ...consent, ...fields },
    })
  signInAs({})
  const first = await connections.connect('tracker')
  signInAs(other)
  const second = await connections.connect('calendar')
  await connections.disconnect(first.id)
  expect(deps.revokeToken).toHaveBeenCalledTimes(revocations)
  await connections.disconnect(second.id)
  expect(deps.revokeToken).toHaveBeenCalledTimes(revocations + 1)
})

it('keeps the connections of two Jarn accounts apart', async () => {
  const { connections, deps, store, sessions, account } = setUp()
  const { id } = await connections.connect('tracker')
  const tokens = store.loadTokens(id)!
  connections.session(connections.connections()[0]!)
  // The owner changes first, and accountChanged then closes the sessions that the earlier account
  // had open.
  account.id = 'ben'
  connections.accountChanged()
  expect(sessions[0]!.close).toHaveBeenCalled()
  // Files needs no sign-in, so the new account has it from the start.
  expect(connections.connections().map(({ service }) => service)).toEqual(['files'])
  // A refresh that began under the first account still reaches that account's connection, although
  // another is now the owner. The last line of the test reads it after the switch back.
  expect(store.replaceTokens(id, tokens, { ...tokens, accessToken: 'refreshed' })).toBe(true)

  deps.signIn.mockResolvedValue(signedIn('second'))
  const own = await connections.connect('tracker')
  // The same service under another account is a new connection, not an update of the first.
  expect(own.id).not.toBe(id)
  account.id = 'ada'
  expect(connections.connections()[0]).toMatchObject({ id })
  expect(store.loadTokens(id)?.accessToken).toBe('refreshed')
})

it('asks at the next sign-in for the access that a call has missed', async () => {
  const { connections, deps } = setUp()
  const { id, scopes } = await connections.connect('tracker')
  connections.patch(id, { stepUpScopes: ['admin'] })
  await connections.connect('tracker')
  // The connection's own scopes come first and the missed one after them: "read" and "admin". The
  // sign-in that follows passes no scopes, so the request for more holds only once.
  expect(deps.signIn.mock.lastCall?.[0].scopes).toEqual([...scopes, 'admin'])
  await connections.connect('tracker')
  expect(deps.signIn.mock.lastCall?.[0].scopes).toBeUndefined()
})

it('ends a sign-in that is cancelled or replaced, and stores nothing of it', async () => {
  const { connections, deps } = setUp()
  // Never ends by itself. It rejects with the reason of the abort, so the messages expected below
  // are those that Connections gave when it aborted.
  const waits = ({ signal }: SignInRequest) =>
    new Promise<SignedIn>((_resolve, reject) =>
      signal.addEventListener('abort', () => reject(signal.reason as Error)),
    )
  deps.signIn.mockImplementationOnce(waits).mockImplementationOnce(waits)
  const first = connections.connect('tracker')
  // Neither connect is awaited here, since the second must start while the first still waits.
  const second = connections.connect('tracker')
  await expect(first).rejects.toThrow('A newer sign-in replaced this one.')
  expect(connections.cancelConnect('tracker')).toBe(true)
  await expect(second).rejects.toThrow('Sign-in was cancelled.')
  // Nothing waits any more, so there is nothing to cancel.
  expect(connections.cancelConnect('tracker')).toBe(false)
  expect(connections.connections().map(({ service }) => service)).toEqual(['files'])
})

it('stores a key sealed and masked, after it was checked', async () => {
  const { connections, deps, store, secrets, file } = setUp()
  // A key of blanks counts as no key. This attempt and the two below, a failed check and a storage
  // that isn't available, must leave the list empty.
  await expect(connections.connect('host', { secret: ' ' })).rejects.toThrow('Paste a key to connect host.')
  deps.keys.check.mockRejectedValueOnce(new ConnectorAuthError('That key did not work.', 'denied'))
  await expect(connections.connect('host', { secret: 'bad' })).rejects.toThrow('That key did not work.')
  secrets.available.mockReturnValueOnce(false)
  await expect(connections.connect('host', { secret: 'key-123456789' })).rejects.toThrow('secure storage')
  expect(store.list()).toEqual([])

  const { id } = await connections.connect('host', { secret: ' key-123456789 ' })
  // The blanks around the key are gone before it is stored, and the mask shows only its last four
  // characters.
  expect(store.get(id)).toMatchObject({ authMode: 'static', readOnly: true, keyMask: '•••• 6789' })
  expect(store.loadTokens(id)).toEqual({ accessToken: 'key-123456789', tokenType: 'Bearer' })
  expect(file()).not.toContain('key-123456789')
  await connections.disconnect(id)
  // A pasted key has no refresh token, so the key itself is handed to keys.revoke.
  expect(deps.keys.revoke).toHaveBeenCalledWith(expect.objectContaining({ id: 'host' }), 'key-123456789')
})

// The first is in the catalog, but "registered" is its only mode; the second isn't in the catalog
// at all. Both must fail before a sign-in starts.
it.each([
  ['mail', "mail can't be connected from Jarn yet."],
  ['unknown', 'Jarn does not know how to connect unknown.'],
])('refuses to connect %s', async (service, message) => {
  const { connections, deps } = setUp()
  await expect(connections.connect(service)).rejects.toThrow(message)
  expect(deps.signIn).not.toHaveBeenCalled()
})

it('turns on local sources, and keeps those that are always on', async () => {
  const { connections, deps, events } = setUp()
  await connections.connect('notes')
  await connections.connect('customopen')
  // The order counts here: the two that were connected come in turn, and the one that is always on
  // comes last, with 0 for its time.
  const [notes, open, files] = connections.connections()
  expect([notes, open, files]).toMatchObject([
    { service: 'notes', authMode: 'local', readOnly: true },
    { service: 'customopen', authMode: 'none' },
    { service: 'files', connectedAt: 0 },
  ])
  // A disconnect doesn't remove a source that is always on, so three are still listed.
  await connections.disconnect(files!.id)
  expect(connections.connections()).toHaveLength(3)
  // Nothing but the user connects it again then.
  await connections.disconnect(notes!.id)
  expect(connections.isTurnedOff('notes')).toBe(true)
  await connections.connect('notes')
  expect(connections.isTurnedOff('notes')).toBe(false)
  // Neither a local source nor a server with the mode "none" goes through a sign-in, so no event
  // is sent for them.
  expect(events).toEqual([])
  const withoutSources = setUp({ hasLocalSources: false })
  await expect(withoutSources.connections.connect('notes')).rejects.toThrow('not available on this computer')
  // Without local sources, even the one that is always on is missing.
  expect(withoutSources.connections.connections()).toEqual([])
  expect(deps.signIn).not.toHaveBeenCalled()
})

it('reports a sign-in without the name of a server that the user added', async () => {
  const { connections, deps, events } = setUp()
  await connections.connect('tracker')
  // Rejects before any mode is named, so the failure below carries "unknown", while the tracker's
  // finished event has "dcr".
  deps.signIn.mockRejectedValueOnce(new ConnectorAuthError('Sign-in timed out.', 'timeout'))
  await expect(connections.connect('customsecret')).rejects.toThrow()
  // A service from the catalog goes by its id, and one that the user added only by "custom". The
  // durations are real, so only their type is checked.
  expect(events).toEqual([
    ['connector_signin_started', { service: 'tracker', mode: 'unknown' }],
    ['connector_signin_finished', { service: 'tracker', mode: 'dcr', ms: expect.any(Number) }],
    ['connector_signin_started', { service: 'custom', mode: 'unknown' }],
    [
      'connector_signin_failed',
      { service: 'custom', mode: 'unknown', reason: 'timeout', ms: expect.any(Number) },
    ],
  ])
})
