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
