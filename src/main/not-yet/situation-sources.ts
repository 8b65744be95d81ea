const unavailable = async () => null

/** What terminals, calendar, connectors, app knowledge and perception will add to the Situation. */
export const situationSources = {
  shellTabs: unavailable,
  calendarEvents: unavailable,
  services: unavailable,
  git: unavailable,
  knowledge: unavailable,
  userSkills: async () => [],
}
