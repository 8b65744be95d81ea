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

/** Recall knows no user model and no projects. */
export const recallSources = {
  userModelLines: () => [],
  roadmapProjects: () => [],
  matchRoadmapProject: () => null,
  resolveProjectName: () => null,
}

/** Project learning, the user model and the answer style know nothing and keep nothing. */
export const personalMemory = {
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
