/**
 * Answers lookups with empty results and doesn't keep a recorded trajectory.
 */
export const world = {
  card: () => undefined,
  facts: () => [],
  visitedPages: async () => [],
  searchFacts: async () => null,
  recordTrajectory() {},
  openTarget: () => null,
  defaultEditor: () => undefined,
}
