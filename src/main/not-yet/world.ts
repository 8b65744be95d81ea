export const world = { card: () => undefined, recordTrajectory() {} }
