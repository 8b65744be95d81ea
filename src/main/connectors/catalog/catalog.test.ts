import { expect, it } from 'vitest'
import { CONNECTOR_CATALOG } from '../../../shared/connectors/catalog/catalog.ts'
import { connectorGuide } from '../../../shared/connectors/guide/connector-guide.ts'
import { checkServerUrl } from '../../network/server-url.ts'
import { connectUnavailable, createCatalog } from './connector-catalog.ts'
import { withRegisteredClients } from './registered-clients.ts'

it('has a secure address, a guide text and its own tools for every service', () => {
  const ids = CONNECTOR_CATALOG.map(({ id }) => id)
  expect(new Set(ids).size).toBe(ids.length)
  for (const { id, endpoint, readOnlyEndpoint = endpoint, noWrites, ...entry } of CONNECTOR_CATALOG) {
    const recipes = [entry.listRead, entry.searchRead, ...(entry.overviewRead?.steps ?? [])]
    for (const recipe of recipes) if (recipe) expect(recipe.tool).toMatch(new RegExp(`^${id}_[a-z_]+$`))
    expect(id).toMatch(/^[a-z]+$/)
    expect(checkServerUrl(endpoint), id).toMatchObject({ ok: true })
    expect(new URL(readOnlyEndpoint).origin, id).toBe(new URL(endpoint).origin)
    const guide = connectorGuide(id)
    expect([guide?.reads.length, guide?.tryAsks.length].every(Boolean), id).toBe(true)
    if (noWrites) expect(guide?.changes, id).toEqual([])
  }
})

it('offers a service only when Jarn has a client for its sign-in', () => {
  const [slack] = CONNECTOR_CATALOG.filter(({ id }) => id === 'slack')
  expect(connectUnavailable(slack!)).toBe("Slack can't be connected from Jarn yet.")
  const [registered] = withRegisteredClients([slack!], 'google=abc  slack=123.456')
  expect(connectUnavailable(registered!)).toBeUndefined()
  expect(connectUnavailable({ ...slack!, authModes: ['registered', 'dcr'] })).toBeUndefined()
  expect(connectUnavailable({ ...slack!, authModes: ['dcr'], awaitingVendorAllowlist: true })).toBeDefined()
})

it('lets added servers come and go, and none take the place of a built-in service', () => {
  const [first] = CONNECTOR_CATALOG
  const added = { ...first!, id: 'customnotes' }
  const catalog = createCatalog(CONNECTOR_CATALOG, () => [added, { ...first!, name: 'Fake' }])
  expect(catalog.entry(first!.id)).toBe(first)
  catalog.add({ ...added, name: 'Changed' })
  expect(catalog.entry('customnotes')?.name).toBe('Changed')
  catalog.remove('customnotes')
  catalog.remove(first!.id)
  expect(catalog.entries()).toEqual(CONNECTOR_CATALOG)
})
