/** Nothing is known of any application beforehand. */
export const appKnowledge = {
  forAsk: async (_about: { ask: string; frontApp: string }) => ({ block: '', topicIds: [], sources: [] }),
}
