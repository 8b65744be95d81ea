/** How much background work runs at once. */
export const CREW_LIMITS = {
  /** Running tasks that belong to no crew. */
  backgroundRunning: 3,
  /** Running workers of one crew. */
  workers: 4,
  /** Crews that work at the same time. */
  crews: 1,
  /** Windows of a crew beside the user's, and the width that each has at least, in points. */
  tiles: 3,
  minTileWidth: 420,
  /** Tasks that hold an iOS simulator. */
  simulators: 1,
} as const

const withoutEndSeparator = (folder: string): string => folder.replace(/(?<=.)[\\/]+$/, '')
const holds = (outer: string, inner: string): boolean =>
  inner.startsWith(outer) && /^[\\/]/.test(inner.slice(outer.replace(/[\\/]$/, '').length))

/** Whether one folder is the other or lies inside it. Two such tasks never run at the same time. */
export function isSamePlace(first: string, second: string): boolean {
  const [a, b] = [withoutEndSeparator(first), withoutEndSeparator(second)]
  return a === b || holds(a, b) || holds(b, a)
}
