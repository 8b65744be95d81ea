const unavailable = async () => null

/** What terminals, calendar, connectors, the world and perception will add to the Situation. */
export const situationSources = {
  shellTabs: unavailable,
  calendarEvents: unavailable,
  services: unavailable,
  git: unavailable,
  location: () => null,
  recentLinks: unavailable,
  knowledge: unavailable,
  userSkills: async () => [],
}
