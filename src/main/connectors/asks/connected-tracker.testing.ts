/*
 * Builds a signed-in connection to a local practice tracker, for tests and benchmarks that need
 * real tool calls. The order matters: the tracker starts first because its endpoint goes into the
 * catalog entry, then the sign-in yields tokens, the store keeps them, and the session draws on
 * them for its requests. Tool cache, tool use and host are then set on top of that one session.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { vi } from 'vitest'
import type { ConnectorCatalogEntry } from '../../../shared/connectors/catalog-entry.ts'
import type { ConnectorConnection } from '../../../shared/connectors/connection.ts'
import { createKeyValueStores } from '../../storage/key-value-store.ts'
import type { ConnectorHost } from '../contract/connector-host.ts'
import type { WriteGate } from '../contract/write-gate.ts'
import { ConnectorStore } from '../host/connector-store.ts'
import { startTracker } from '../peers/tracker.testing.ts'
import { authedFetch } from '../sessions/authed-fetch.ts'
import { ConnectionTokenSource } from '../sessions/connection-token-source.ts'
import { McpSession } from '../sessions/mcp-session.ts'
import { createLoopbackCallbacks } from '../sign-in/loopback/open-callback.ts'
import { createSignIn } from '../sign-in/sign-in.ts'
import { ToolCache } from '../tools/listing/tool-cache.ts'
import { createTestSource } from '../tools/source.testing.ts'
import { createToolUse } from '../tools/tool-use.ts'

/**
 * Describes the list read that a direct answer may use. The page size matches cursors that advance
 * by 100.
 */
export const TRACKER_LIST: ConnectorCatalogEntry['listRead'] = {
  tool: 'tracker_list_issues',
  nouns: ['issue', 'ticket'],
  pageSize: 100,
}

/** Signs in to the practice tracker, and returns its tools as the application has them. */
export async function connectTracker(options: Parameters<typeof startTracker>[0] = {}) {
  const tracker = await startTracker(options)
  const { source, connections } = createTestSource([
    { id: 'tracker', name: 'Tracker', endpoint: tracker.endpoint, listRead: TRACKER_LIST! },
  ])
  const [connection] = connections as [ConnectorConnection]
  const signIn = createSignIn({
    clientMetadataUrl: 'http://127.0.0.1/client',
    siteUrl: 'https://jarn.example',
  })
  // Goes through the full sign-in, with the tracker's own fetch and openBrowser in place of the
  // network and a real browser.
  const { tokens, connection: signedIn } = await signIn({
    entry: source.catalog.entry('tracker')!,
    endpoint: tracker.endpoint,
    readOnly: false,
    fetch: tracker.fetch,
    openBrowser: tracker.openBrowser,
    openCallback: createLoopbackCallbacks(),
    onMode() {},
    signal: new AbortController().signal,
  })
  // Fills the existing object instead of making a new one, so the store, the token source and the
  // caller all work with the signed-in fields. It has to come before the upsert.
  Object.assign(connection, signedIn)
  // Each call gets a new temporary folder, so runs share no stored state. Sealing only turns text
  // into bytes and back, without encryption.
  const store = new ConnectorStore({
    values: createKeyValueStores(mkdtempSync(join(tmpdir(), 'tracker-asks-'))).open('connectors'),
    secrets: { available: () => true, seal: (text) => Buffer.from(text), unseal: (text) => String(text) },
  })
  store.upsert(connection)
  // The token source below reads from this store, so the tokens are saved before it is made.
  store.saveTokens(connection.id, tokens)
  const tokenSource = new ConnectionTokenSource({ connection, store, fetch: tracker.fetch })
  const session = new McpSession(tracker.endpoint, authedFetch(tokenSource, tracker.fetch))

  // Replaces the session of the test source. The cache and the tool use both get this object, and
  // so share one session.
  const connected = { ...source, session: () => session }
  const cache = new ToolCache(connected)
  // Approves each write with its arguments unchanged. As a mock it lets a test count the calls or
  // answer differently.
  const confirmWriteArgs = vi.fn<WriteGate['confirmWriteArgs']>(async ({ args }) => ({
    approved: true,
    args,
    decision: 'approved' as const,
  }))
  // Host and tool use need each other. These arrow functions name use before it exists, which
  // works because none of them runs until it is assigned below.
  const members: Partial<ConnectorHost> = {
    tools: (filter) => cache.tools(filter),
    heldTools: async () => [],
    isTurnedOff: () => false,
    toolDefinitions: (tools) => use.definitions(tools),
    hotTools: (...ask) => use.hotTools(...ask),
    call: (...call) => use.call(...call),
    forTask: (task) => use.forTask(task),
    connections: () => source.connections(),
    catalogEntries: () => source.catalog.entries(),
    entry: (service) => source.catalog.entry(service),
    discoveryStatus: (id) => cache.status(id),
    writesOn: () => true,
  }
  // Only the members above exist at run time. A test that reaches for another one gets undefined,
  // in spite of the type.
  const host = members as ConnectorHost
  const use = createToolUse({ source: connected, host, gate: { confirmWriteArgs } })
  return { tracker, host, connection, confirmWriteArgs, entry: source.catalog.entry('tracker')! }
}
