/** Work sessions count as switched off. */
export const sessionStore = {
  getActive: () => null,
  setActive: () => null,
  pauseActive() {},
  create: () => null,
  appendTurn: () => null,
  attachTurnMemories: () => false,
  retitle() {},
  joinsOpenSession: () => false,
  isFollowOn: () => false,
}

/** Memory counts as switched off: it holds nothing and keeps nothing. */
export const memory = {
  memoryEnabled: () => false,
  memoryBridgeScope: () => '',
  memoryWipeGeneration: () => 0,
  readMemory: () => [],
  remember: () => null,
  rememberDurably: async () => null,
  loopMemoryWrite: () => null,
  classifyAsk: () => '',
  dashboardOf: () => null,
  resolveProject: () => null,
  sourceLabelOf: () => undefined,
  noteUserModelTurn() {},
  noteThreadEnd() {},
  resetUserModelForAccount() {},
  parseStandaloneStyle: () => null,
  currentStyle: () => [],
  commitStyle: () => [],
}
