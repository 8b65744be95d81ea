import type { SystemName } from '../../platform/operating-system.ts'
import type { Display, Rectangle } from '../../platform/screen.ts'
import type { IslandMode, NotchInsets } from '../../shared/ipc/surfaces.ts'

/** The housing of the camera in a built-in display, which no system call tells. */
const NOTCH_H = 38
const NOTCH_W = 210

/** Wider than any view, so that only the height ever changes; clicks go through what the page leaves empty. */
const WINDOW_W = 480
/** Room for the shadow. */
const PAD_BOTTOM = 36
/** The island ends at least this far above the dock or taskbar. */
const FLOOR_GAP = 24
const LEAST_CAP = 200

/** How high each view is until its page has measured it. */
const MODE_HEIGHTS: Record<IslandMode, number> = { panel: 44, permission: 200 }

export function isIslandMode(mode: unknown): mode is IslandMode {
  return typeof mode === 'string' && Object.hasOwn(MODE_HEIGHTS, mode)
}

export function notchInsets(display: Display, system: SystemName): NotchInsets {
  if (system !== 'darwin' || !display.builtIn) return { top: 0, halfWidth: 0 }
  const menuBar = Math.round(display.workArea.y - display.bounds.y)
  return { top: Math.max(menuBar, NOTCH_H), halfWidth: NOTCH_W / 2 }
}

interface IslandPlace {
  /** The window's. */
  bounds: Rectangle
  /** What the page gets of the height. */
  height: number
}

export function placeIsland(
  { bounds, workArea }: Display,
  mode: IslandMode,
  height = MODE_HEIGHTS[mode],
): IslandPlace {
  const floor = workArea.y + workArea.height - FLOOR_GAP
  const granted = Math.min(Math.ceil(height), Math.max(LEAST_CAP, floor - bounds.y))
  const width = Math.min(WINDOW_W, bounds.width)
  return {
    height: granted,
    bounds: {
      x: Math.round(bounds.x + (bounds.width - width) / 2),
      y: bounds.y,
      width,
      height: granted + PAD_BOTTOM,
    },
  }
}
