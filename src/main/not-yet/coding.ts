export const coding = {
  devServerPlaces: () => [],
  liveAgentSessions: () => [],
  sessionNowFor: async () => null,
}
