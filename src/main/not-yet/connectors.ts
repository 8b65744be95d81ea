export const connectors = {
  warmConnectors: async () => {},
  connections: async () => [],
  callConnected: ({ name }: { name: string }) =>
    Promise.reject(new Error(`No connected service has a tool named "${name}".`)),
  catalogName: () => undefined,
  serviceRead: async () => 'not-available' as const,
}
