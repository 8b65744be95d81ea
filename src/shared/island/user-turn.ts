import type { IslandState } from './state.ts'

/** Whether an update says that the user speaks, or that their ask is under way. */
export const isUserTurn = ({ listening, thinking, active }: IslandState): boolean =>
  Boolean(listening || thinking || active)
