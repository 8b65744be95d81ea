const unavailable = async () => null

/** What terminals, calendar, memory, connectors, the world, browsers and perception will add to the Situation. */
export const situationSources = {
  termTabs: unavailable,
  shellTabs: unavailable,
  agentSessions: unavailable,
  calendarEvents: unavailable,
  inMeeting: unavailable,
  searchMemory: unavailable,
  services: unavailable,
  git: unavailable,
  location: () => null,
  recentLinks: unavailable,
  knowledge: unavailable,
  userSkills: async () => [],
  tabUrlsByTitle: async () => new Map<string, string>(),
  winOcrWindowText: unavailable,
}
