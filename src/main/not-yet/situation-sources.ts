const unavailable = async () => null

/** What Windows shells and app knowledge will add to the Situation. */
export const situationSources = {
  shellTabs: unavailable,
  knowledge: unavailable,
}
