export const connectors = {
  warmConnectors: async () => {},
  connections: async () => [],
  blockedFoldersCount: () => 0,
  isBlockedPath: () => false,
}
