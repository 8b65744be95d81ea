/**
 * Reports an empty list of live agent sessions on each call.
 */
export const coding = {
  liveAgentSessions: () => [],
}
