/** What app knowledge will add to the Situation. */
export const situationSources = {
  knowledge: async () => null,
}
