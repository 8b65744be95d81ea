export const world = {
  card: () => undefined,
  recordTrajectory() {},
  openTarget: () => null,
  defaultEditor: () => undefined,
}
