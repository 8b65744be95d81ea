export const coding = {
  devServerPlaces: () => [],
  liveAgentSessions: () => [],
}
