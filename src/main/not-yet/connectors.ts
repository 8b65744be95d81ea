export const connectors = {
  warmConnectors: async () => {},
  connections: async () => [],
}
