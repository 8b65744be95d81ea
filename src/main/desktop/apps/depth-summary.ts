import type { DesktopWindow, Frame } from '../../../shared/ipc/windows.ts'

interface Box {
  x1: number
  y1: number
  x2: number
  y2: number
}

/** The area that the boxes cover together. */
export function unionArea(boxes: readonly Box[]): number {
  const fromTop = boxes.toSorted((one, other) => one.y1 - other.y1)
  const edges = [...new Set(boxes.flatMap(({ x1, x2 }) => [x1, x2]))].sort((one, other) => one - other)
  let area = 0
  let left = edges[0] ?? 0
  for (const right of edges) {
    let height = 0
    let bottom = Number.NEGATIVE_INFINITY
    for (const { x1, y1, x2, y2 } of fromTop) {
      if (x1 > left || x2 < right || y2 <= bottom) continue
      height += y2 - Math.max(y1, bottom)
      bottom = y2
    }
    area += (right - left) * height
    left = right
  }
  return area
}

/** How much of a window shows under others, in percent, and which of them lie over it. */
export function computeVisiblePercent(
  target: Frame,
  occluders: readonly Frame[],
): { visPct: number; occluderIndices: number[] } {
  const area = target.w * target.h
  if (!(area > 0)) return { visPct: 0, occluderIndices: [] }
  const clips = occluders
    .map(({ x, y, w, h }, index) => ({
      index,
      x1: Math.max(x, target.x),
      y1: Math.max(y, target.y),
      x2: Math.min(x + w, target.x + target.w),
      y2: Math.min(y + h, target.y + target.h),
    }))
    .filter(({ x1, y1, x2, y2 }) => x2 > x1 && y2 > y1)
  const visible = Math.max(0, area - unionArea(clips))
  return {
    visPct: Math.round((visible / area) * 100),
    occluderIndices: clips.map(({ index }) => index),
  }
}

/** A window that shows less than this counts as hidden. */
const SEEN_PCT = 10
const SHOWN_PER_DISPLAY = 4
const SHOWN_BACKGROUND = 6

interface DepthChart {
  displays: { display: number }[]
  windows: { display: number; app: string; vis: 'front' | 'visible' | 'hidden'; vis_pct: number }[]
  /** Applications that run and show nothing. */
  bgApps?: string[]
}

/** Puts the windows, given from front to back, in the order in which a person sees them. */
export function depthChart(
  windows: readonly DesktopWindow[],
  apps: readonly { name: string }[] = [],
): DepthChart {
  const shown = windows.filter(({ onScreen, minimized, overlay }) => onScreen && !minimized && !overlay)
  const charted = shown.map((window, at): DepthChart['windows'][number] => {
    const { visPct } = computeVisiblePercent(window, shown.slice(0, at))
    const vis = at === 0 ? 'front' : visPct < SEEN_PCT ? 'hidden' : 'visible'
    return { display: window.display, app: window.app, vis, vis_pct: visPct }
  })
  const seen = new Set(charted.filter(({ vis }) => vis !== 'hidden').map(({ app }) => app))
  return {
    displays: [...new Set(charted.map(({ display }) => display))].map((display) => ({ display })),
    windows: charted,
    bgApps: apps.map(({ name }) => name).filter((name) => !seen.has(name)),
  }
}

function firstOf(entries: readonly string[], max: number): string {
  const rest = entries.length - max
  return entries.slice(0, max).join(', ') + (rest > 0 ? ` +${rest}` : '')
}

/** The chart in one line: "D1: Notes[front], Chat[40%] | bg: Music". */
export function formatDepthSummary({ displays, windows, bgApps = [] }: DepthChart): string {
  const parts = displays.flatMap(({ display }) => {
    const seen = windows
      .filter((window) => window.display === display && window.vis !== 'hidden')
      .map(({ app, vis, vis_pct }) =>
        vis === 'front' ? `${app}[front]` : vis_pct < 100 ? `${app}[${vis_pct}%]` : app,
      )
    return seen.length > 0 ? [`D${display}: ${firstOf(seen, SHOWN_PER_DISPLAY)}`] : []
  })
  if (bgApps.length > 0) parts.push(`bg: ${firstOf(bgApps, SHOWN_BACKGROUND)}`)
  return parts.join(' | ') || 'no visible windows'
}
