/** The controls of the island that the tour points out. */
export const TOUR_TARGETS = [
  'input',
  'live',
  'skills',
  'roadmap',
  'workspaces',
  'connections',
  'history',
  'profile',
] as const
export type TourTarget = (typeof TOUR_TARGETS)[number]

/** Sent in place of a target before the first one. */
export const TOUR_START = '__start__'
