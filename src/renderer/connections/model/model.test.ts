/*
 * Tests the model behind the catalog and the panel as plain functions, without drawing anything.
 * Each case builds views from a small base plus the fields that matter, and passes them through
 * the cards, the sections, the detail or the reading of a key. Most expectations are exact texts,
 * so a change of wording in the model has to be made here as well. Some cases rest on the real
 * guides and presets.
 */
import { expect, it } from 'vitest'
import type { ConnectionView, ConnectorView, ReadChoice } from '../../../shared/connectors/views.ts'
import { catalogCards } from './cards.ts'
import { connectionDetail } from './detail.ts'
import { readSecret } from './key-form.ts'
import { catalogSections } from './sections.ts'

/**
 * The base has no writesEnabled, so a case about changes has to set it. Others spread this object
 * and don't alter it.
 */
const connected: ConnectionView = {
  id: 'c1',
  readOnly: true,
  scopes: [],
  connectedAt: 1,
  needsReauth: false,
}
/**
 * The overrides are spread last and win. The name defaults to the service id, which is why the id
 * appears in the expected sentences.
 */
const view = (service: string, changes: Partial<ConnectorView> = {}): ConnectorView => ({
  service,
  name: service,
  icon: service,
  group: 'planning',
  ...changes,
})
/**
 * The const assertion keeps revoke as the literal 'link'; as a plain string it would not fit the
 * type of a key view.
 */
const key = { label: 'API key', help: '', sendsTo: 'Wise', revoke: 'link' } as const
/**
 * Signed out is a connection that is still there but needs a new sign-in, which is not the same as
 * having no connection.
 */
const signedOut = { ...connected, needsReauth: true }

// The columns are the case, the fields that differ, the label of the card's action and the state
// in the panel. An undefined label means that the card has no action.
it.each<[string, Partial<ConnectorView>, string | undefined, string]>([
  ['a service that is not connected', {}, 'Connect', 'Not connected'],
  ['one that needs a new sign-in', { connection: signedOut }, 'Reconnect', 'Signed out'],
  ['one without its key', { staticKey: key }, 'Add key', 'Not connected'],
  [
    'one whose key stopped working',
    { staticKey: key, connection: signedOut },
    'New key',
    'Key stopped working',
  ],
  ['a source on this computer', { local: true }, 'Turn on', 'Off'],
  ['a connected one', { connection: connected }, undefined, 'Connected'],
  ['a source that is on', { local: true, connection: connected }, undefined, 'On'],
  ['one that comes later', { soon: true, soonLabel: 'Not available yet' }, undefined, 'Not available yet'],
])('offers %s its next step', (_name, changes, action, stateLabel) => {
  // The same views go to the card and to the panel, which derive their texts separately and must
  // fit together. The empty list of presets leaves only the service's card.
  const views = [view('tracker', changes)]
  expect(catalogCards(views, [])[0]!.cardAction?.label).toBe(action)
  expect(connectionDetail(views, 'tracker')!.stateLabel).toBe(stateLabel)
})

it('makes one card for each service, and none for a preset whose server is there', () => {
  const added = view('customads', { host: 'mcp.facebook.com', addedByUser: true })
  const names = (views: ConnectorView[]) => catalogCards(views).map(({ name }) => name)
  // The real presets are in use here. No view has the preset's host, so its card follows the one
  // for 'linear', and the second 'linear' is gone although its name differs.
  expect(names([view('linear'), view('linear', { name: 'Other' })])).toEqual(['linear', 'Meta Ads'])
  // This view is on the preset's host, so the preset's card drops out even though the service id
  // and the name are different.
  expect(names([added])).toEqual(['customads'])
  expect(catalogCards([added])[0]!.capability).toBe('A server you added, on mcp.facebook.com')
})

it('puts connected services first, and lets a search go through all', () => {
  // The input is out of order on purpose: the service to come is first and a connected one is
  // last, so the expected order can't come from the input alone.
  const cards = catalogCards(
    [
      view('clickup', { soon: true }),
      view('linear'),
      view('asana', { connection: signedOut }),
      view('stripe', { group: 'money', connection: connected }),
    ],
    [],
  )
  // Flattens each section to its id followed by its services, so one comparison checks the
  // grouping and the order.
  const sections = (...choice: [Parameters<typeof catalogSections>[1], string]) =>
    catalogSections(cards, ...choice).map((each) => [each.id, ...each.cards.map(({ service }) => service)])
  // The signed-out service is listed under 'connected', and the one that comes later stands behind
  // the one that can be connected now.
  const all = [
    ['connected', 'asana', 'stripe'],
    ['planning', 'linear', 'clickup'],
  ]
  // A query of blanks only counts as no search.
  expect(sections('all', ' ')).toEqual(all)
  expect(sections('money', '')).toEqual([['money', 'stripe']])
  // The search leaves the chosen group, and neither the capitals nor the double space matter. The
  // words are not in the view built above, so they are found through the guide's texts.
  expect(sections('planning', 'Refund  payments')).toEqual([['money', 'stripe']])
  expect(sections('all', 'nothing like it')).toEqual([])
})

it.each<[string, Partial<ConnectorView>, string | undefined]>([
  ['an added server', { addedByUser: true }, 'Remove tracker? Jarn signs out and forgets this server.'],
  ['a local source', { local: true }, 'Turn off tracker? Jarn stops using it until you turn it on again.'],
  ['a source that is always on', { local: true, alwaysOn: true }, undefined],
  ['any other service', {}, 'Disconnect tracker? Jarn signs out and stops using it.'],
])('asks before it lets go of %s', (_name, changes, confirm) => {
  // Each case is connected, so the undefined for the source that is always on comes from that flag
  // and not from a missing connection.
  const detail = connectionDetail([view('tracker', { connection: connected, ...changes })], 'tracker')
  expect(detail?.disconnect?.confirm).toBe(confirm)
})

it('offers the switch for changes only where there are changes to switch', () => {
  const label = (service: string, connection: Partial<ConnectionView>) =>
    connectionDetail([view(service, { connection: { ...connected, ...connection } })], service)?.changesSwitch
      ?.label
  expect(label('linear', { writesEnabled: false })).toBe('Turn on changes')
  expect(label('linear', { writesEnabled: true })).toBe('Turn off changes')
  // Without a value for writesEnabled there is no switch to offer.
  expect(label('linear', {})).toBeUndefined()
  // A signed-out service has no switch, though its value is known.
  expect(label('linear', { writesEnabled: false, needsReauth: true })).toBeUndefined()
  // This service has a guide that lists no changes, so the switch stays away although the
  // connection has a value for it.
  expect(label('gumroad', { writesEnabled: false })).toBeUndefined()
  // There is no guide here to tell what can change, so a known value is enough for the switch.
  expect(label('customgarden', { writesEnabled: true })).toBe('Turn off changes')
})

it.each([
  [
    ['a'],
    '1 tool to check',
    'a. Its description has changed or looks unusual, so Jarn hides it until you allow it.',
  ],
  [
    ['a', 'b', 'c', 'd'],
    '4 tools to check',
    'a, b, c +1. Their descriptions have changed or look unusual, so Jarn hides them until you allow them.',
  ],
])('names the changed tools %j', (changedTools, title, copy) => {
  const views = [view('linear', { name: 'Linear', connection: { ...connected, changedTools } })]
  // The sentence names three tools and counts the rest, 4 - 3 = 1, while names keeps the full
  // list.
  expect(connectionDetail(views, 'linear')?.changedTools).toEqual({ title, copy, names: changedTools })
})

// The last column lists the buttons in order, and undefined means that the whole row is absent.
// With access denied, 'messages' can also be turned off but 'mail' can't; for 'mail', unknown
// access is handled like denied.
it.each<[string, ReadChoice, string[] | undefined]>([
  ['messages', { on: false, fullDiskAccess: 'granted' }, ['Turn on']],
  ['messages', { on: true, fullDiskAccess: 'granted' }, ['Turn off']],
  ['messages', { on: true, fullDiskAccess: 'denied' }, ['Open Settings', 'Turn off']],
  ['mail', { on: true, fullDiskAccess: 'denied' }, ['Open Settings']],
  ['mail', { on: true, fullDiskAccess: 'unknown' }, ['Open Settings']],
  ['mail', { on: true, fullDiskAccess: 'granted' }, undefined],
])('offers in the panel of %s for the choice %j the buttons %j', (service, readChoice, labels) => {
  const detail = connectionDetail(
    [view(service, { local: true, connection: connected, readChoice })],
    service,
  )
  expect(detail?.readChoice?.buttons.map(({ label }) => label)).toEqual(labels)
})

it('makes one secret of all the values of a key, and names the one that is missing', () => {
  // The ids become the keys of the secret and the labels appear in errors. The order matters too,
  // as the secret is compared as text.
  const fields = [
    { id: 'site', label: 'Site name' },
    { id: 'key', label: 'API key' },
  ]
  // The blanks around 'garden' are trimmed before the secret is made.
  expect(readSecret({ fields }, { site: ' garden ', key: 'abc' }, 'Chargebee')).toEqual({
    secret: '{"site":"garden","key":"abc"}',
  })
  // A value of blanks counts as missing, and the error shows the label 'API key', not the id
  // 'key'.
  expect(readSecret({ fields }, { site: 'garden', key: ' ' }, 'Chargebee')).toEqual({
    error: 'Fill in API key to connect Chargebee.',
  })
  expect(readSecret({}, { '': ' ' }, 'Wise')).toEqual({ error: 'Paste a key to connect Wise.' })
})
