export const connectors = {
  warmConnectors: async () => {},
  connections: async () => [],
  catalogName: () => undefined,
  serviceRead: async () => 'not-available' as const,
}
