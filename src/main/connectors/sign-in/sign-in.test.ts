/*
 * Runs whole sign-ins, refreshes and tool calls against one tracker server that the tests share.
 * `connect` signs in, stores the connection with its tokens, and builds a session that draws its
 * tokens from that store. The tests then expire or replace tokens and look at the tracker's
 * requests, the stored state and the errors that reach the caller.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, it, vi } from 'vitest'
import type { ConnectorCatalogEntry } from '../../../shared/connectors/catalog-entry.ts'
import type { ConnectorConnection } from '../../../shared/connectors/connection.ts'
import { createKeyValueStores } from '../../storage/key-value-store.ts'
import { ConnectorAuthError, ReauthRequired } from '../contract/errors.ts'
import type { SignInRequest } from '../contract/sign-in.ts'
import { ConnectorStore } from '../host/connector-store.ts'
import { startTracker } from '../peers/tracker.testing.ts'
import { authedFetch } from '../sessions/authed-fetch.ts'
import { ConnectionTokenSource } from '../sessions/connection-token-source.ts'
import { McpSession } from '../sessions/mcp-session.ts'
import { createLoopbackCallbacks } from './loopback/open-callback.ts'
import { createSignIn } from './sign-in.ts'

const tracker = await startTracker()
afterAll(() => tracker.close())

const ENTRY: ConnectorCatalogEntry = {
  id: 'tracker',
  name: 'Tracker',
  icon: 'mcp',
  group: 'planning',
  endpoint: tracker.endpoint,
  authModes: ['cimd', 'dcr'],
}
const TOKEN_REQUEST = 'POST auth.tracker.test/token'
/**
 * The request log grows from test to test, so a test compares this count with one it took earlier.
 */
const tokenRequests = () => tracker.requests.filter((each) => each === TOKEN_REQUEST).length

const signIn = createSignIn({ clientMetadataUrl: 'http://127.0.0.1/client', siteUrl: 'https://jarn.example' })

/**
 * Each request gets its own loopback callbacks and can't join a receiver of an earlier one. If
 * that receiver still lingers on the usual port, a sign-in that registers its client moves to a
 * free port.
 */
const requestOf = (changes: Partial<SignInRequest> = {}): SignInRequest => ({
  entry: ENTRY,
  endpoint: tracker.endpoint,
  readOnly: true,
  fetch: tracker.fetch,
  openBrowser: tracker.openBrowser,
  openCallback: createLoopbackCallbacks(),
  onMode() {},
  signal: new AbortController().signal,
  ...changes,
})

/** Signs in, and opens a session with the tokens in a real store. */
async function connect() {
  const { tokens, connection: fields } = await signIn(requestOf())
  const connection: ConnectorConnection = {
    id: 'one',
    service: 'tracker',
    endpoint: tracker.endpoint,
    readOnly: true,
    connectedAt: 1,
    ...fields,
  }
  // The values go to a new temporary folder for each call. Sealing only turns text into a buffer
  // and back, so the test needs no key storage of the system.
  const store = new ConnectorStore({
    values: createKeyValueStores(mkdtempSync(join(tmpdir(), 'sign-in-'))).open('connectors'),
    secrets: { available: () => true, seal: (text) => Buffer.from(text), unseal: (text) => String(text) },
  })
  store.upsert(connection)
  store.saveTokens('one', tokens)
  const source = new ConnectionTokenSource({ connection, store, fetch: tracker.fetch })
  return {
    connection,
    store,
    tokens,
    session: new McpSession(tracker.endpoint, authedFetch(source, tracker.fetch)),
  }
}

it('signs in to a real server by registering a client, and calls its tools', async () => {
  const onMode = vi.fn()
  const { connection } = await signIn(requestOf({ onMode }))
  // The entry allows `cimd` as well, but this sign-in has to settle on registering a client.
  expect(onMode).toHaveBeenCalledWith('dcr')
  expect(connection).toMatchObject({
    authMode: 'dcr',
    issuer: tracker.issuer,
    resource: tracker.endpoint,
    tokenEndpoint: `${tracker.issuer}/token`,
    scopes: expect.arrayContaining(['read']),
  })
  const { session } = await connect()
  expect((await session.listTools()).tools.map(({ name }) => name)).toContain('save_issue')
  expect(await session.callTool('get_issue', { id: 'T-1' })).toMatchObject({
    content: [{ text: expect.stringContaining('Issue 1') }],
  })
  await session.close()
})

it('refreshes an expired token once for parallel calls', async () => {
  const { session, store, tokens } = await connect()
  // A first call with valid tokens, so that the session is already in use when they expire.
  await session.listTools()
  tracker.expireTokens()
  const before = tokenRequests()
  const calls = Array.from({ length: 5 }, () => session.callTool('list_issues', {}))
  for (const { isError } of await Promise.all(calls)) expect(isError).toBeFalsy()
  // Five calls meet the same expired token. A refresh for each would make this 5, while a shared
  // one makes it 1.
  expect(tokenRequests() - before).toBe(1)
  // The refresh brought a new refresh token, and the store must hold that one for the next
  // refresh.
  expect(store.loadTokens('one')?.refreshToken).not.toBe(tokens.refreshToken)
  await session.close()
})

it('stays disconnected, or keeps the new sign-in, when a refresh ends afterwards', async () => {
  const { session, store } = await connect()
  await session.listTools()
  tracker.expireTokens()
  // Not awaited yet, so that the connection is removed while the call is still under way.
  const call = session.callTool('list_issues', {})
  store.remove('one')
  await expect(call).rejects.toThrow(ReauthRequired)
  // A refresh that ends after the removal must not bring the connection or its tokens back.
  expect([store.get('one'), store.loadTokens('one')]).toEqual([undefined, null])

  const again = await connect()
  await again.session.listTools()
  tracker.expireTokens()
  const late = again.session.callTool('list_issues', {})
  // The new tokens are saved before the late call is awaited. Whatever its refresh brings, they
  // must stay as they are, and the connection must not be marked for another sign-in.
  const { tokens } = await signIn(requestOf())
  again.store.saveTokens('one', tokens)
  await late
  expect(again.store.loadTokens('one')).toEqual(tokens)
  expect(again.store.get('one')?.needsReauth).toBeUndefined()
  await again.session.close()
})

it('marks the connection once its refresh token is refused', async () => {
  const { session, store, tokens } = await connect()
  await session.listTools()
  // With the access token expired and this refresh token unknown to the tracker, the call can only
  // end in a refused refresh.
  store.saveTokens('one', { ...tokens, refreshToken: 'spent' })
  tracker.expireTokens()
  await expect(session.callTool('list_issues', {})).rejects.toThrow('Sign in to this service again.')
  expect(store.get('one')?.needsReauth).toBe(true)
})

it('ends with the reason of a cancellation, and frees the port', async () => {
  const cancel = new AbortController()
  const close = vi.fn()
  const openCallback = createLoopbackCallbacks()
  const signingIn = signIn(
    requestOf({
      signal: cancel.signal,
      // Passes the real callback on with a spy in place of `close`. The spy still calls the real
      // `close`, so the port is freed as usual.
      async openCallback(options) {
        const callback = await openCallback(options)
        close.mockImplementation(callback.close)
        return { ...callback, close }
      },
      async openBrowser() {
        // By now the callback is open, so the cancellation has something to clean up. Its reason
        // has to reach the caller unchanged.
        cancel.abort(new ConnectorAuthError('A newer sign-in replaced this one.', 'cancelled'))
      },
    }),
  )
  await expect(signingIn).rejects.toThrow('A newer sign-in replaced this one.')
  expect(close).toHaveBeenCalled()
})

it('redeems the code through the backend for a client whose secret only it has', async () => {
  const entry = { ...ENTRY, tokenExchange: 'jarn-edge' } as const
  // The reply grants `read admin`, and since `admin` was not asked for, it has to appear in
  // `grantedBeyondAsk`.
  const exchange = vi.fn(async () => ({ access_token: 'a', token_type: 'bearer', scope: 'read admin' }))
  const tokenExchange = { signedIn: async () => true, available: async () => true, exchange }
  const before = tokenRequests()
  const { tokens, connection } = await signIn(requestOf({ entry, tokenExchange }))
  expect(tokens.accessToken).toBe('a')
  expect(connection).toMatchObject({ tokenExchange: 'jarn-edge', grantedBeyondAsk: ['admin'] })
  expect(exchange).toHaveBeenCalledWith(
    expect.objectContaining({ provider: 'tracker', grant_type: 'authorization_code' }),
  )
  // The tracker's own token endpoint got no request, because the code went to `exchange`.
  expect(tokenRequests()).toBe(before)

  const openBrowser = vi.fn()
  const signedOut = { ...tokenExchange, signedIn: async () => false }
  await expect(signIn(requestOf({ entry, tokenExchange: signedOut, openBrowser }))).rejects.toThrow(
    'Sign in to Jarn',
  )
  // The user must not go through the browser for a code that nobody could redeem afterwards.
  expect(openBrowser).not.toHaveBeenCalled()
})
