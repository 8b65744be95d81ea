/** What the hands take from browser control and app knowledge. */
export const handsSources = {
  browserBridge: async () => ({ ok: false, error: 'the browser bridge is not connected' }),
  atlasKnowledge: async () => null,
  defaultApps: () => ({}),
}
