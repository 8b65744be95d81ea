import type { Frame } from '../../../../shared/desktop/frame.ts'
import type { DirtyRect } from '../geometry.ts'

/** The share of the patch, from 0 to 1, that the changed areas cover. Overlaps count once. */
export function coveredShare(rects: readonly DirtyRect[], patch: Frame): number {
  if (!(patch.w > 0 && patch.h > 0)) return 0
  const clipped = rects
    .map(([x, y, w, h]) => ({
      left: Math.max(x, patch.x),
      top: Math.max(y, patch.y),
      right: Math.min(x + w, patch.x + patch.w),
      bottom: Math.min(y + h, patch.y + patch.h),
    }))
    .filter(({ left, top, right, bottom }) => right > left && bottom > top)
    .sort((a, b) => a.top - b.top)
  const edges = [...new Set(clipped.flatMap(({ left, right }) => [left, right]))].sort((a, b) => a - b)

  let area = 0
  for (let slab = 1; slab < edges.length; slab++) {
    const [from, to] = [edges[slab - 1]!, edges[slab]!]
    let reached = Number.NEGATIVE_INFINITY
    for (const { left, top, right, bottom } of clipped) {
      if (left > from || right < to || bottom <= reached) continue
      area += (bottom - Math.max(top, reached)) * (to - from)
      reached = bottom
    }
  }
  return Math.min(1, area / (patch.w * patch.h))
}
