/** A forgotten id. It is never dropped, and it beats every write of that id. */
export interface Tombstone {
  id: string
  at: number
}

/** Every wipe forgets this id, so its time reaches every machine with the other tombstones. */
export const USER_MODEL_WIPE_ID = 'wipe:user-model'
const USER_MODEL_WIPED_SERVER_GOAL_PREFIX = 'wipe:server-goal:'

export const wipedServerGoalId = (key: string): string => USER_MODEL_WIPED_SERVER_GOAL_PREFIX + key

export const isWipeMarker = (id: string): boolean =>
  id === USER_MODEL_WIPE_ID || id.startsWith(USER_MODEL_WIPED_SERVER_GOAL_PREFIX)

/** 0 when memory was never wiped. */
export const wipeTimeOf = (forgotten: readonly Tombstone[]): number =>
  forgotten.findLast(({ id }) => id === USER_MODEL_WIPE_ID)?.at ?? 0

export const deadIds = (forgotten: readonly Tombstone[]): Set<string> =>
  new Set(forgotten.map(({ id }) => id))

/** One tombstone for each id, with its latest time, oldest first. */
export function mergeTombstones(a: readonly Tombstone[], b: readonly Tombstone[]): Tombstone[] {
  const latest = new Map<string, number>()
  for (const { id, at } of [...a, ...b]) latest.set(id, Math.max(at, latest.get(id) ?? at))
  return [...latest].map(([id, at]) => ({ id, at })).sort((x, y) => x.at - y.at || (x.id < y.id ? -1 : 1))
}
