import type { Point } from '../../../../platform/screen.ts'
import type { Frame } from '../../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { layoutShift, layoutSnapshot } from '../../../../shared/desktop/layout-shift.ts'
import type { CaptureGeometry } from './observation-memory.ts'

const WINDOW_TOLERANCE_PX = 4
const REGION_PX = 80

/** Returns why a point of the last screenshot no longer shows the same place of the front window. */
export function layoutShiftReason(
  point: Point,
  captured: CaptureGeometry['layout'],
  window: Frame | null,
  rows: readonly GuideElement[],
): 'window-resized' | 'window-moved' | 'toolbar-or-layout-moved' | undefined {
  if (!captured || !window) return undefined
  const differs = (side: keyof Frame) => Math.abs(window[side] - captured.win[side]) > WINDOW_TOLERANCE_PX
  if (differs('w') || differs('h')) return 'window-resized'
  // The rows are compared relative to their window, so they do not show a move of the whole window.
  if (differs('x') || differs('y')) return 'window-moved'
  const [x, y] = [point.x - window.x - REGION_PX / 2, point.y - window.y - REGION_PX / 2]
  const shift = layoutShift(captured.snap, layoutSnapshot(rows, window), { x, y, w: REGION_PX, h: REGION_PX })
  return shift === 'moved' ? 'toolbar-or-layout-moved' : undefined
}
