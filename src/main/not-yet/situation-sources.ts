const unavailable = async () => null

/** What Windows shells, the calendar, connectors and app knowledge will add to the Situation. */
export const situationSources = {
  shellTabs: unavailable,
  calendarEvents: unavailable,
  services: unavailable,
  knowledge: unavailable,
  userSkills: async () => [],
}
