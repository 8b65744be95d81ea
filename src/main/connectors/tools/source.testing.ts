/*
 * Builds a `ConnectionSource` in memory from partial catalog entries, with one connection and one
 * session for each entry of the resulting catalog. Sessions are found by service, while
 * generations and accepted hashes are kept by connection id. Tests change what a session answers
 * through its mocks, and code under test reaches the same mocks through `source`.
 */
import { vi } from 'vitest'
import type { ConnectorCatalogEntry } from '../../../shared/connectors/catalog-entry.ts'
import type { ConnectorConnection } from '../../../shared/connectors/connection.ts'
import { createCatalog } from '../catalog/connector-catalog.ts'
import type { ConnectorSession, ListedTool, ToolListing, ToolResult } from '../contract/session.ts'
import type { ConnectionSource } from '../contract/tool-directory.ts'

/**
 * The changes replace whole members, so a test that passes its own `annotations` also loses
 * `readOnlyHint` unless it sets it again.
 */
export const listedTool = (name: string, changes: Partial<ListedTool> = {}): ListedTool => ({
  name,
  description: `Runs ${name}.`,
  inputSchema: { type: 'object' },
  annotations: { readOnlyHint: true },
  ...changes,
})

/** Connections whose sessions answer what the test says. */
export function createTestSource(entries: readonly Partial<ConnectorCatalogEntry>[]) {
  // Custom entries reach the catalog through a function, apart from the built-in ones. The entry
  // is spread last, so its own fields win over these defaults; two custom entries need different
  // ids.
  const added = entries
    .filter(({ origin }) => origin === 'custom')
    .map(
      (entry): ConnectorCatalogEntry => ({
        id: 'customnotes',
        name: 'Notes',
        icon: 'mcp',
        group: 'servers',
        authModes: ['none'],
        endpoint: 'https://notes.test/mcp',
        ...entry,
      }),
    )
  const catalog = createCatalog(
    entries
      .map((entry): ConnectorCatalogEntry => {
        const { id = 'tracker' } = entry
        const address = { endpoint: `https://mcp.${id}.com/mcp` }
        return { id, name: id, icon: 'mcp', group: 'planning', authModes: ['dcr'], ...address, ...entry }
      })
      .filter(({ origin }) => origin !== 'custom'),
    () => added,
  )
  const connections = catalog.entries().map(
    ({ id, endpoint, local }): ConnectorConnection => ({
      id: `c-${id}`,
      service: id,
      endpoint,
      readOnly: false,
      scopes: ['read'],
      connectedAt: 1,
      authMode: local ? 'local' : 'dcr',
    }),
  )
  // Counts how often each connection's session was dropped, starting at 0. The session object
  // itself stays the same after a drop, so a test can go on using its mocks.
  const generations = new Map<string, number>()
  const accepted = new Map<string, Record<string, string>>()
  const sessions = new Map(
    connections.map(({ service }) => [
      service,
      {
        listTools: vi.fn(async (): Promise<ToolListing> => ({ tools: [listedTool('list_issues')] })),
        callTool: vi.fn(
          async (..._call: Parameters<ConnectorSession['callTool']>): Promise<ToolResult> => ({
            content: [{ type: 'text', text: 'done' }],
          }),
        ),
        close: async () => {},
      },
    ]),
  )
  const source = {
    catalog,
    connections: () => connections,
    session: ({ service }: ConnectorConnection) => sessions.get(service)!,
    generation: (id: string) => generations.get(id) ?? 0,
    dropSession: vi.fn((id: string) => void generations.set(id, (generations.get(id) ?? 0) + 1)),
    patch: vi.fn(),
    acceptedTools: (id: string) => accepted.get(id) ?? {},
    // Adds to the hashes accepted earlier for this connection and replaces only that of the same
    // tool.
    acceptToolHash: (id: string, name: string, hash: string) =>
      void accepted.set(id, { ...accepted.get(id), [name]: hash }),
    widen: vi.fn(async (connection: ConnectorConnection) => connection),
  } satisfies ConnectionSource
  return { source, connections, sessions, session: (service: string) => sessions.get(service)! }
}
