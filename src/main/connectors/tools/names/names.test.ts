/*
 * Checks the names that tools get for a model and the names that services and accounts get for a
 * person. Tool names have to be well formed, different from each other and the same in whatever
 * order a server lists them.
 */
import { expect, it } from 'vitest'
import type { ConnectorConnection } from '../../../../shared/connectors/connection.ts'
import { connectionAccount, spokenServiceName } from './service-names.ts'
import { namespacedToolName, toolNames } from './tool-names.ts'

// A prefix is left alone only when an underscore follows it, so "calendar_events" stays and
// "calendar-events" gets the service in front.
it.each([
  ['Create Issue', 'linear_create_issue'],
  ['linear_search', 'linear_search'],
  ['linear-list.issues', 'linear_list_issues'],
  ['!?', 'linear_tool'],
  ['calendar_events', 'calendar_events'],
  ['calendar-events', 'linear_calendar_events'],
])('names the tool "%s" %s', (mcpName, name) => {
  expect(namespacedToolName('linear', mcpName, ['calendar'])).toBe(name)
})

it('gives tools different names when only a long ending or a mark tells them apart', () => {
  const long = 'x'.repeat(70)
  const listed = ['get-item', 'get_item', 'list', `${long}a`, `${long}b`]
  const names = toolNames('shop', listed)
  expect(new Set(names.values()).size).toBe(5)
  expect(names.get('list')).toBe('shop_list')
  // Both spellings would become "shop_get_item", so a hash tells them apart.
  expect(names.get('get-item')).toMatch(/^shop_get_item_[\da-f]{8}$/)
  // The cut leaves room for the hash: 5 + 50 + 1 + 8 = 64 characters.
  expect(names.get(`${long}a`)).toMatch(/^shop_x{50}_[\da-f]{8}$/)
  expect(toolNames('shop', listed.toReversed())).toEqual(names)
})

it('speaks of a source on this computer by what the tool reads there', () => {
  const local = { name: 'Calendar and notes (this Mac)', local: true, namespaces: ['calendar', 'notes'] }
  expect(spokenServiceName(local, 'notes_search')).toBe('Notes')
  expect(spokenServiceName(local)).toBe('Calendar')
  expect(spokenServiceName({ ...local, namespaces: [] })).toBe('Calendar and notes')
  expect(spokenServiceName({ ...local, local: false })).toBe(local.name)
})

it.each([
  [{ authMode: 'local' }, 'Tracker, this Mac'],
  [{ account: 'ann@tracker.com' }, 'Tracker, ann@tracker.com'],
  [{ resource: 'https://api.tracker.com/v1' }, 'Tracker, api.tracker.com'],
  [{}, 'Tracker, mcp.tracker.com'],
  [{ endpoint: '' }, 'Tracker'],
])('names the account of %j', (fields, line) => {
  // The fields come last so that a case can replace the endpoint, even with an empty one.
  const connection = { endpoint: 'https://mcp.tracker.com/mcp', ...fields } as ConnectorConnection
  expect(connectionAccount('Tracker', connection)).toBe(line)
})
