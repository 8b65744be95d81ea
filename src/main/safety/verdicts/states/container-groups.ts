import { trimmedText } from '../../../../shared/util/cut-text.ts'
import type { ObservedRow } from '../input.ts'

/** The most rows in one stage, and the most containers to choose among. */
export const MAX_TARGET_ROWS = 120

export interface ContainerGroup {
  name: string
  rows: ObservedRow[]
}

/** Groups rows by their container. A group that is unnamed or too large is split into ranges of rows. */
export function groupRowsForTwoStage(
  all: readonly ObservedRow[],
  windowSize = MAX_TARGET_ROWS,
  fits: (rows: ObservedRow[]) => boolean = () => true,
): ContainerGroup[] {
  const groups: ContainerGroup[] = []
  // "none" is the container question's own option.
  const taken = new Set(['none'])

  function add(wanted: string, rows: ObservedRow[]): void {
    let name = wanted
    while (taken.has(name)) name += ' (more)'
    taken.add(name)
    groups.push({ name, rows })
  }

  function addRange(name: string, rows: ObservedRow[]): void {
    if (rows.length === 1 || fits(rows)) {
      add(`${name} ${rows[0]!.i} to ${rows.at(-1)!.i}`, rows)
      return
    }
    const half = Math.ceil(rows.length / 2)
    addRange(name, rows.slice(0, half))
    addRange(name, rows.slice(half))
  }

  for (const [name, rows] of Map.groupBy(all, ({ container }) => trimmedText(container))) {
    if (name && rows.length <= windowSize && fits(rows)) add(name, rows)
    else
      for (let at = 0; at < rows.length; at += windowSize)
        addRange(name || 'rows', rows.slice(at, at + windowSize))
  }
  return groups
}
