import { type Frame, grown, type Point, pointInside } from '../../desktop/frame.ts'

/** A click this far outside an outline still counts as a click on its target. */
export const CLICK_MARGIN = 6

/** "hidden-target": the click has already hidden the element, as a click on a menu item does. */
export function highlightClickHit(
  point: Point,
  box: { rect: Frame; hidden: boolean; nativeStatus?: string },
  state: { veiled: boolean; ownerVisible: boolean },
): 'visible' | 'hidden-target' | null {
  if (state.veiled || !pointInside(point, grown(box.rect, CLICK_MARGIN))) return null
  if (!box.hidden) return 'visible'
  return box.nativeStatus === 'hidden' && state.ownerVisible ? 'hidden-target' : null
}
