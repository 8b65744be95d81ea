import type { Frame } from './frame.ts'
import type { GuideElement } from './guide-element.ts'

const LAYOUT_MOVE_PX = 6
const LAYOUT_MIN_SHARED = 3
const MARGIN_MIN = 48

/** An element's rectangle relative to its window. */
export interface LayoutRow extends Frame {
  key: string
}

/** The places of the elements that are unique by tag and label. */
export function layoutSnapshot(elements: readonly GuideElement[], window: Frame): LayoutRow[] {
  const rows = elements.flatMap(({ tag, label, bbox, highlightBbox, inViewport }) => {
    const { x, y, w, h } = highlightBbox ?? bbox
    const name = label.trim().toLowerCase()
    if (!name || inViewport === false || !(w > 0 && h > 0)) return []
    return [{ key: `${tag}\0${name}`, x: x - window.x, y: y - window.y, w, h }]
  })
  return [...Map.groupBy(rows, ({ key }) => key).values()].filter(({ length }) => length === 1).flat()
}

/** Whether the elements near a region of the window have moved; all elements decide when none is near. */
export function layoutShift(
  before: readonly LayoutRow[],
  after: readonly LayoutRow[],
  region: Frame,
): 'moved' | 'still' | 'unknown' {
  const current = new Map(after.map((row) => [row.key, row]))
  const shared = before.filter(({ key }) => current.has(key))
  const margin = Math.max(MARGIN_MIN, Math.min(region.w, region.h))
  const local = shared.filter(
    ({ x, y, w, h }) =>
      x < region.x + region.w + margin &&
      x + w > region.x - margin &&
      y < region.y + region.h + margin &&
      y + h > region.y - margin,
  )
  if (local.length === 0 && shared.length < LAYOUT_MIN_SHARED) return 'unknown'
  const pool = local.length > 0 ? local : shared
  const moved = pool.filter(({ key, x, y }) => {
    const now = current.get(key)!
    return Math.max(Math.abs(now.x - x), Math.abs(now.y - y)) > LAYOUT_MOVE_PX
  })
  return 2 * moved.length >= pool.length ? 'moved' : 'still'
}
