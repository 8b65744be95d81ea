/** What is known of each application beforehand. */
export const appKnowledge = {
  appVersion: async () => '',
  cachedAppVersion: () => '',
  packControls: () => [],
}
