/** What the hands take from app knowledge. */
export const handsSources = {
  atlasKnowledge: async () => null,
}
