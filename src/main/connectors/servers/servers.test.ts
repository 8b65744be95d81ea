import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { type AddressInfo, connect } from 'node:net'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import type { ConnectorCatalogEntry } from '../../../shared/connectors/catalog-entry.ts'
import type { ConnectorConnection } from '../../../shared/connectors/connection.ts'
import { CUSTOM_SERVER_PRESETS } from '../../../shared/connectors/presets.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import { createKeyValueStores } from '../../storage/key-value-store.ts'
import { createCatalog } from '../catalog/connector-catalog.ts'
import type { ConnectorHost } from '../contract/connector-host.ts'
import { ConnectorAuthError } from '../contract/errors.ts'
import { createAddedServers } from './added-servers.ts'
import { chooseAuth } from './choose-auth.ts'
import { ImportedServerStore } from './server-store.ts'

const LINEAR: ConnectorCatalogEntry = {
  id: 'linear',
  name: 'Linear',
  icon: 'linear',
  group: 'planning',
  endpoint: 'https://mcp.linear.app/mcp',
  authModes: ['dcr'],
}

/** Answers each path with a status, with a document, or with a redirect to an address. */
const replies = new Map<string, number | string | JsonObject>()
const server = createServer((request, response) => {
  const reply = replies.get(request.url!.split('?')[0]!) ?? 404
  if (typeof reply === 'number') response.writeHead(reply).end('{}')
  else if (typeof reply === 'string') response.writeHead(307, { Location: reply }).end()
  else response.writeHead(200, { 'Content-Type': 'application/json' }).end(JSON.stringify(reply))
})
let local = ''
beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  local = `http://localhost:${(server.address() as AddressInfo).port}`
})
afterAll(() => {
  server.closeAllConnections()
  server.close()
})

function setUp(settings: Record<string, unknown> = {}) {
  const home = mkdtempSync(join(tmpdir(), 'servers-'))
  for (const [path, content] of Object.entries(settings)) {
    mkdirSync(dirname(join(home, path)), { recursive: true })
    writeFileSync(join(home, path), JSON.stringify(content))
  }
  const values = createKeyValueStores(home).open('connectors')
  const store = new ImportedServerStore(values)
  const catalog = createCatalog([LINEAR], () => store.entries())
  const connections: ConnectorConnection[] = []
  const host = {
    connect: vi.fn<ConnectorHost['connect']>(async (service) => {
      connections.push({ id: `c-${service}`, service } as ConnectorConnection)
      return connections.at(-1)!
    }),
    disconnect: vi.fn(async () => {}),
    connections: () => connections,
  }
  const network = {
    lookup: vi.fn(async (host_: string) => (host_.startsWith('inside') ? ['10.0.0.5'] : ['93.184.215.14'])),
    connect: async (address: string, port: number) => connect(port, address),
  }
  const servers = createAddedServers({ host, catalog, store, network, home })
  return { servers, store, catalog, host, network }
}

const CLAUDE = 'Library/Application Support/Claude/claude_desktop_config.json'

describe('servers of other apps', () => {
  it('are found once, without those that run on this computer or hold a key', async () => {
    const acme = { type: 'sse', url: 'https://user:pass@mcp.acme.com/mcp/?team=1' }
    const { servers } = setUp({
      [CLAUDE]: {
        mcpServers: {
          'Acme — main': acme,
          program: { command: 'npx', url: 'https://mcp.program.com' },
          keyed: { url: 'https://mcp.keyed.com/a1b2c3d4e5f6a1b2c3d4e5f6/mcp' },
          template: { url: 'https://mcp.template.com/mcp?key={{key}}' },
          inside: { url: 'https://192.168.1.2/mcp' },
          tracker: { serverUrl: 'https://mcp.linear.app/sse' },
        },
      },
      '.cursor/mcp.json': { mcpServers: { other: { url: 'https://mcp.acme.com/mcp' } } },
      '.claude.json': { projects: { '/a': { mcpServers: { '': { url: 'http://localhost:3000' } } } } },
    })
    expect(await servers.found()).toEqual([
      {
        key: 'https://mcp.acme.com/mcp',
        url: 'https://mcp.acme.com/mcp',
        name: 'Acme - main',
        transport: 'sse',
        sources: ['Claude Desktop', 'Cursor'],
      },
      expect.objectContaining({ key: 'https://mcp.linear.app/sse', catalogId: 'linear' }),
      expect.objectContaining({ key: 'http://localhost:3000', name: 'localhost', sources: ['Claude Code'] }),
    ])
  })

  it('are connected like those that the user adds, also without a sign-in', async () => {
    replies.set('/found', 200).set('/wants-key', 401)
    const mcpServers = { Acme: { url: `${local}/found` }, Keyed: { url: `${local}/wants-key` } }
    const { servers, store, catalog, host } = setUp({ '.cursor/mcp.json': { mcpServers } })
    host.connect.mockRejectedValueOnce(new Error('offline'))
    expect(await servers.connectFound(`${local}/found`)).toEqual({ ok: false, error: 'offline' })
    expect([store.entries(), catalog.entry('customacme')]).toEqual([[], undefined])
    expect(await servers.connectFound(`${local}/found`)).toEqual({ ok: true, service: 'customacme' })
    expect(store.entries()).toEqual([catalog.entry('customacme')])
    expect(await servers.connectFound(`${local}/wants-key`)).toMatchObject({ ok: false, field: 'key' })
    await expect(servers.connectFound('https://gone.com')).rejects.toThrow('not in the settings')
  })
})

describe('a server that the user adds', () => {
  it('is connected without a sign-in or with a key, and is forgotten when it is removed', async () => {
    const { servers, store, catalog, host } = setUp()
    replies.set('/open', 200).set('/keyed', 401)
    const open = await servers.add({ url: `${local}/open` })
    expect(open).toEqual({ ok: true, service: 'customserveronthismac' })
    expect(await servers.add({ url: `${local}/open` })).toMatchObject({
      error: 'You already added this server.',
    })
    expect(await servers.add({ url: `${local}/keyed` })).toMatchObject({ field: 'key' })
    const keyed = await servers.add({ url: `${local}/keyed`, secret: ' secret ', name: 'linear' })
    expect(keyed).toEqual({ ok: true, service: 'customlinearyours' })
    expect(host.connect).toHaveBeenLastCalledWith('customlinearyours', { secret: 'secret' })
    expect(store.entries().map(({ name, authModes }) => [name, authModes[0]])).toEqual([
      ['Server on this Mac', 'none'],
      ['linear (yours)', 'static'],
    ])
    expect(JSON.stringify(store.entries())).not.toContain('secret ')

    expect(await servers.remove('customlinearyours')).toBe(true)
    expect(host.disconnect).toHaveBeenCalledWith('c-customlinearyours')
    expect([catalog.entry('customlinearyours'), store.entries().length]).toEqual([undefined, 1])
    expect(await servers.remove('linear')).toBe(false)
  })

  it('keeps the address to which its server sends the first request', async () => {
    const { servers, store } = setUp()
    replies.set('/slash', `${local}/slash/`).set('/slash/', 200)
    expect(await servers.add({ url: `${local}/slash` })).toMatchObject({ ok: true })
    expect(store.entries()).toMatchObject([{ endpoint: `${local}/slash/` }])
    replies.set('/start', '/slash/')
    expect(await servers.add({ url: `${local}/start` })).toMatchObject({
      error: 'You already added this server.',
    })
  })

  it.each([
    ['https://inside.com/mcp', {}, 'Jarn only adds servers on the internet or on this Mac (localhost).'],
    ['https://mcp.linear.app/other', {}, 'Linear is already in your list. Connect it there.'],
    ['/open', { secret: 'x' }, 'This server needs no sign-in. Leave the key and app ID empty.'],
    ['/open', { clientId: 'a b' }, 'That app ID does not look right. It is letters and numbers only.'],
    ['/missing', {}, 'Jarn could not reach an MCP server at that address.'],
    ['/away', {}, 'Jarn could not reach an MCP server at that address.'],
    ['/twice', {}, 'Jarn could not reach an MCP server at that address.'],
  ])('is refused at %s with %j', async (address, fields, error) => {
    const { servers, store, host } = setUp()
    replies
      .set('/open', 200)
      .set('/away', 'https://mcp.acme.com/mcp')
      .set('/twice', '/once')
      .set('/once', '/open')
    const url = address.startsWith('/') ? local + address : address
    expect(await servers.add({ url, ...fields })).toMatchObject({ ok: false, error })
    expect([host.connect.mock.calls, store.entries()]).toEqual([[], []])
  })

  it('leaves nothing behind when its sign-in fails', async () => {
    const { servers, store, catalog, host } = setUp()
    replies.set('/open', 200)
    host.connect.mockRejectedValue(new ConnectorAuthError('Sign-in timed out.', 'timeout'))
    expect(await servers.add({ url: `${local}/open` })).toEqual({ ok: false, error: 'Sign-in timed out.' })
    expect([store.entries(), catalog.entries()]).toEqual([[], [LINEAR]])
  })
})

it.each([
  ['registers Jarn', {}, {}, 'oauth'],
  ["has the user's app ID", {}, { hasClientId: true }, 'registered'],
  [
    "admits only the user's own app",
    {},
    { clientIdHelp: 'Make an app.' },
    { error: 'Make an app.', field: 'clientId' },
  ],
  ['registers nobody', { registration_endpoint: '' }, {}, { field: 'clientId' }],
  ['gets a key', {}, { hasKey: true }, { error: expect.stringContaining('not a key') }],
  ['names a private address', { token_endpoint: 'https://192.168.1.2/token' }, {}, { error: 'private' }],
])('signs in to a server that %s', async (_case, published, filledIn, expected) => {
  const server = {
    issuer: 'https://a.com',
    authorization_endpoint: 'https://a.com/auth',
    token_endpoint: 'https://a.com/token',
    registration_endpoint: 'https://a.com/clients',
    code_challenge_methods_supported: ['S256'],
    ...published,
  }
  const problemOf = async (address: string) => (address.includes('192.168') ? 'private' : undefined)
  const auth = await chooseAuth(
    { kind: 'oauth', server },
    { hasKey: false, hasClientId: false, problemOf, ...filledIn },
  )
  if (typeof expected === 'string') expect(auth).toBe(expected)
  else expect(auth).toMatchObject({ ok: false, ...expected })
})

it('reads back only sound records, with the scopes of a preset', () => {
  const { store } = setUp()
  const [preset] = CUSTOM_SERVER_PRESETS
  const row = { name: 'Ads', endpoint: preset!.url, auth: 'registered' as const, preset: preset!.id }
  store.addCustom({ ...row, id: 'customads', clientId: '123' })
  store.addCustom({ ...row, id: 'customnoapp' })
  store.addCustom({ ...row, id: 'linear', auth: 'none' })
  expect(store.entries()).toMatchObject([
    { id: 'customads', origin: 'custom', registeredClientId: '123', scopeSets: preset!.scopeSets },
  ])
})
