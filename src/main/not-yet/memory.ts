/**
 * Resolves the call for a changed memory account without any work.
 */
export const memory = { memoryAccountChanged: async () => {} }
