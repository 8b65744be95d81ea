const unavailable = async () => null

/** What Windows shells, the calendar and app knowledge will add to the Situation. */
export const situationSources = {
  shellTabs: unavailable,
  calendarEvents: unavailable,
  knowledge: unavailable,
  userSkills: async () => [],
}
