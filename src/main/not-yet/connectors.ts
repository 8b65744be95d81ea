import type { ConnectorParts } from '../connectors/install.ts'

/** No server can be added, no service has a client of our own, and no source on this computer is read. */
export const connectorParts: ConnectorParts = {
  vendors: new Map(),
  localEntries: [],
  addedEntries: () => [],
  addedServers: () => ({
    found: async () => [],
    connectFound: () => Promise.reject(new Error("Jarn can't connect that server yet.")),
    add: async () => ({ ok: false, error: "Jarn can't add servers yet." }),
    remove: async () => false,
  }),
}
