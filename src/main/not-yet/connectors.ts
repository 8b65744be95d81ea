export const connectors = { warmConnectors: async () => {} }
