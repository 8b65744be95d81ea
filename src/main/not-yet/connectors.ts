import type { ConnectorParts } from '../connectors/install.ts'

const noTools = () => Promise.reject(new Error('No connected service has that tool.'))

/** No tool is listed, no server can be added, and no service has a client of our own. */
export const connectorParts: ConnectorParts = {
  vendors: new Map(),
  localEntries: [],
  addedEntries: () => [],
  addedServers: () => ({
    found: async () => [],
    connectFound: noTools,
    add: async () => ({ ok: false, error: "Jarn can't add servers yet." }),
    remove: async () => false,
  }),
  toolDirectory: () => ({ tools: async () => [], status: () => undefined }),
  toolUse: () => ({
    call: noTools,
    hotTools: () => [],
    definitions: () => [],
    forTask: () => ({
      definitions: async () => ({ tools: [], hot: [] }),
      call: noTools,
      callFull: noTools,
      isReadOnly: () => false,
      owns: () => false,
      serviceOf: () => undefined,
      sawUntrusted() {},
    }),
  }),
  serviceName: (entry) => entry?.name ?? 'the service',
}
