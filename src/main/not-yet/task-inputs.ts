/** Plans, sources, other machines and deliveries of background tasks. */
export const taskInputs = {
  inputs: {
    parsePlan: () => [],
    trackPlan: () => ({ tools: {}, nudge: () => null, note() {} }),
    copySources: async () => '',
  },
  places: {
    folderGate: async () => {},
    remoteHostsNote: async () => '',
    rememberHost() {},
    hostGrants: () => [],
  },
  draftFile: 'draft.md',
  delegateFollowup: () => null,
}
