import type { Frame } from '../../../../shared/desktop/frame.ts'
import type { DesktopWindow } from '../../../../shared/ipc/windows.ts'
import { overlapArea } from '../../windows/frame.ts'
import { identityOf, sensitiveScreen } from './sensitive-screen.ts'

/** What is left of the area above, below and beside the cover. */
function uncovered(area: Frame, cover: Frame): Frame[] {
  if (overlapArea(area, cover) === 0) return [area]
  const { x, y, w, h } = area
  const [top, bottom] = [Math.max(y, cover.y), Math.min(y + h, cover.y + cover.h)]
  const right = cover.x + cover.w
  return [
    { x, y, w, h: top - y },
    { x, y: bottom, w, h: y + h - bottom },
    { x, y: top, w: cover.x - x, h: bottom - top },
    { x: right, y: top, w: x + w - right, h: bottom - top },
  ].filter((part) => part.w > 0 && part.h > 0)
}

/**
 * The visible parts of password managers and of windows whose title says that they are private. `windows` must
 * leave out Jarn's own, which are not in its pictures and so cover nothing.
 */
export function privateAreas(windows: readonly DesktopWindow[]): Frame[] {
  const shown = windows.filter(({ onScreen }) => onScreen)
  return shown
    .filter((window) => sensitiveScreen(identityOf(window)))
    .flatMap(({ x, y, w, h, z }) =>
      shown
        .filter((other) => other.z < z && !other.overlay)
        .reduce((parts, cover) => parts.flatMap((part) => uncovered(part, cover)), [{ x, y, w, h }]),
    )
}
