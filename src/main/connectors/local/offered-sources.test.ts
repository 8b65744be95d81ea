/*
 * Checks, with the real catalogue for macOS, which sources are offered before they are connected.
 */
import { expect, it } from 'vitest'
import { localSourceCatalog } from './catalog.ts'
import { offeredSources } from './offered-sources.ts'

it('offers only tools that read, and no source that the user has disconnected', () => {
  const offered = offeredSources({
    catalogEntries: () => localSourceCatalog('darwin'),
    connections: () => [],
    isTurnedOff: (service) => service === 'notes',
  })
  // Nothing is connected here, so of the three sources with the user's own data only the
  // disconnected notes drop out.
  expect(offered.map(({ id }) => id)).toEqual(['calendar', 'contacts'])
  const tools = offered.flatMap((source) => source.tools.map(({ name }) => name))
  expect(tools).toContain('calendar_list_events')
  expect(tools).not.toContain('calendar_create_event')
})
