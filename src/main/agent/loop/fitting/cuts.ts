/*
 * Builds small edits that shrink a situation in place, and runs them stage by stage until its JSON
 * is small enough. `keep` and `remove` take their settings first and return a `Cut` to apply
 * later, while the other edits are cuts themselves. Rows leave a list through `narrow`, which also
 * adds their number to `more`. Edits assign new values to the situation's own fields, so arrays
 * and objects that a caller still holds keep their contents.
 */
import type { MemoryRow, Situation, TrimmedList } from '../../../../shared/loop/situation.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { meansId } from './compact-means.ts'

export type Cut = (situation: Situation) => void
type OptionalField = {
  [Key in keyof Situation]-?: undefined extends Situation[Key] ? Key : never
}[keyof Situation]

export const isTrajectory = ({ id, text }: MemoryRow): boolean =>
  id.startsWith('traj-') || text.startsWith('PRIOR WORKING PATH')

/** The rows of a list, in the order in which they deserve to stay. */
function rowsToKeep(situation: Situation, list: TrimmedList, count: number): unknown[] {
  const { thread, memory } = situation
  // The newest asks are at the end. A plain `slice(-count)` would return the whole thread for a
  // count of 0.
  if (list === 'thread') return thread.slice(thread.length - count)
  if (list !== 'memory') return situation[list].slice(0, count)
  return [...memory.filter(isTrajectory), ...memory.filter((row) => !isTrajectory(row))].slice(0, count)
}

export const keep =
  (counts: Partial<Record<TrimmedList, number>>): Cut =>
  (situation) => {
    for (const [list, count] of Object.entries(counts) as [TrimmedList, number][]) {
      if (situation[list].length > count) narrow(situation, list, rowsToKeep(situation, list, count) as never)
    }
  }

export const remove =
  (...fields: OptionalField[]): Cut =>
  (situation) => {
    for (const field of fields) delete situation[field]
  }

export function keepMeansIds(situation: Situation): void {
  const { means } = situation
  const idOnly = (line: string) =>
    meansId(line) ? line.slice(0, line.indexOf(':') + 1) : cutCharsSafe(line, 32)
  if (means) situation.means = { ...means, read: means.read.map(idOnly), act: means.act.map(idOnly) }
}

export function emptyCalendar(situation: Situation): void {
  situation.calendar = {}
}

/** Replaces a list by some of its rows, and counts the others in `more`. */
export function narrow<List extends TrimmedList>(
  situation: Situation,
  list: List,
  rows: Situation[List],
): void {
  const dropped = situation[list].length - rows.length
  situation[list] = rows
  // Several stages may narrow the same list, so the new count is added: 3 dropped earlier and 8
  // now give 11.
  if (dropped > 0) situation.more = { ...situation.more, [list]: (situation.more?.[list] ?? 0) + dropped }
}

/** Applies the stages in order until the situation's JSON fits. */
export function cutUntilFits(situation: Situation, stages: readonly Cut[][], maxBytes: number): Situation {
  for (const cuts of stages) {
    // Measured before a stage and not after the last one, so the result can still be larger than
    // `maxBytes`.
    if (Buffer.byteLength(JSON.stringify(situation)) <= maxBytes) break
    for (const cut of cuts) cut(situation)
  }
  return situation
}
