export const world = {
  card: () => undefined,
  facts: () => [],
  recordTrajectory() {},
  openTarget: () => null,
  defaultEditor: () => undefined,
}
