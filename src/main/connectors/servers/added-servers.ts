/*
 * Offers the servers a user can add: those found in the settings of other apps and those typed by
 * hand. Both ways end in the same adding routine, except that a found server which the catalog
 * knows is connected directly. Removal is limited to custom entries.
 */
import type { AddedServers } from '../contract/added-servers.ts'
import type { ConnectorHost } from '../contract/connector-host.ts'
import { type AddServerDeps, addCustomServer } from './add-server.ts'
import { foundServers } from './other-apps.ts'

interface AddedServersDeps extends AddServerDeps {
  host: Pick<ConnectorHost, 'connect' | 'connections' | 'disconnect'>
  /** The user's home folder. */
  home: string
}

export function createAddedServers(deps: AddedServersDeps): AddedServers {
  const { host, catalog, store, home } = deps

  return {
    found: () => foundServers(home, catalog),

    async connectFound(key) {
      // The settings are read again at this moment, so a key from an earlier list can have gone;
      // that case throws instead of returning a refusal.
      const server = (await foundServers(home, catalog)).find((each) => each.key === key)
      if (!server) throw new Error('That server is not in the settings of your other apps any more.')
      const { catalogId, name, url } = server
      if (!catalogId) return addCustomServer({ url, name }, deps)
      await host.connect(catalogId)
      return { ok: true, service: catalogId }
    },

    add: (request) => addCustomServer(request, deps),

    async remove(service) {
      if (catalog.entry(service)?.origin !== 'custom') return false
      const connection = host.connections().find((each) => each.service === service)
      try {
        // The entry leaves the store even if disconnecting fails, and the error still reaches the
        // caller.
        if (connection) await host.disconnect(connection.id)
      } finally {
        store.remove(service)
      }
      return true
    },
  }
}
