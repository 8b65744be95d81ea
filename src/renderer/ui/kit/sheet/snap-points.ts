import type { SnapPoint } from './gesture/gesture.ts'

/** A share of the container up to 1, pixels above that, a length, or the height of the content. */
export type SnapValue = number | 'content' | `${number}${'px' | 'rem' | '%'}`

export interface ResolvedSnapPoint extends SnapPoint {
  value: SnapValue
  /** The ids of all values that lead here. */
  ids: readonly string[]
}

interface Lengths {
  container: number
  content: number
  rootFontSize: number
}

/** Values that lead to places closer than this make one snap point. */
const MERGE_DISTANCE = 1

function extentOf(value: SnapValue, { container, content, rootFontSize }: Lengths): number {
  if (typeof value === 'number') return value <= 1 ? value * container : value
  if (value === 'content') return content
  const [, amount, unit] = /^([\d.]+)(px|rem|%)$/.exec(value) ?? []
  const factor = { px: 1, rem: rootFontSize, '%': container / 100 }[unit ?? '']
  return Number(amount) * (factor ?? Number.NaN)
}

/** How much of a sheet its snap points ever show, or nothing when they show all of its content. */
export function largestShown(values: readonly SnapValue[], lengths: Omit<Lengths, 'content'>) {
  const extents = values.map((value) => extentOf(value, { ...lengths, content: Number.POSITIVE_INFINITY }))
  const largest = Math.max(...extents.filter((extent) => extent > 0))
  return Number.isFinite(largest) ? largest : undefined
}

/** Returns where a sheet can rest, smallest first. There is always at least one place. */
export function resolveSnapPoints(values: readonly SnapValue[], lengths: Lengths): ResolvedSnapPoint[] {
  const points: (ResolvedSnapPoint & { order: number })[] = []
  const sorted = values
    .map((value, order) => ({
      id: String(value),
      value,
      order,
      extent: Math.min(extentOf(value, lengths), lengths.content),
    }))
    .filter(({ extent }) => extent > 0)
    .sort((a, b) => a.extent - b.extent)
  for (const next of sorted) {
    const last = points.at(-1)
    if (!last || next.extent - last.extent >= MERGE_DISTANCE) {
      points.push({ ...next, extent: Math.round(next.extent * 100) / 100, ids: [next.id] })
      continue
    }
    // The value that was given last names the point.
    const { id, value, order } = next.order > last.order ? next : last
    points[points.length - 1] = {
      id,
      value,
      order,
      extent: Math.max(last.extent, next.extent),
      ids: [...last.ids, next.id],
    }
  }
  if (points.length > 0) return points.map(({ order: _, ...point }) => point)
  return [{ id: 'content', value: 'content', extent: lengths.content, ids: ['content'] }]
}
