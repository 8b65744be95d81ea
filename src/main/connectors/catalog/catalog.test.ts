/*
 * Checks the rules that catalog entries must keep, when a service can be connected, and how added
 * servers join the built-in ones. The first test walks the whole catalog, so a new entry is
 * covered without a test of its own.
 */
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
    // Recipes must name a tool with the service's id in front, as in `stripe_list_invoices`.
    for (const recipe of recipes) if (recipe) expect(recipe.tool).toMatch(new RegExp(`^${id}_[a-z_]+$`))
    expect(id).toMatch(/^[a-z]+$/)
    expect(checkServerUrl(endpoint), id).toMatchObject({ ok: true })
    // An entry without a read-only endpoint is compared with itself; one that has it may differ in
    // path but not in origin.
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
  // `dcr` beside `registered` is enough without a registered client, but a pending allowlist still
  // blocks it.
  expect(connectUnavailable({ ...slack!, authModes: ['registered', 'dcr'] })).toBeUndefined()
  expect(connectUnavailable({ ...slack!, authModes: ['dcr'], awaitingVendorAllowlist: true })).toBeDefined()
})

it('follows the added servers of each account, of which none takes the place of a built-in service', () => {
  const [first] = CONNECTOR_CATALOG
  // The second server keeps the id of a built-in service, so the lookup below must still return
  // the built-in entry.
  let added = [
    { ...first!, id: 'customnotes' },
    { ...first!, name: 'Fake' },
  ]
  const catalog = createCatalog(CONNECTOR_CATALOG, () => added)
  expect(catalog.entry(first!.id)).toBe(first)
  expect(catalog.entry('customnotes')).toBe(added[0])
  // The catalog calls the function again, so the new list counts without a new catalog.
  added = []
  expect(catalog.entries()).toEqual(CONNECTOR_CATALOG)
})
