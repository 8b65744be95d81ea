/** Scripts in the pages of the user's browser. */
export const pageProbes = {
  scriptAccess: () => 'none' as const,
  probeFrontTab: async () => ({ ok: false, error: 'unavailable' }) as const,
}
