import { CHARACTER_WINDOW_EDGE } from '../character/sizes.ts'
import type { Frame, Point } from '../desktop/frame.ts'
import { placeCardBeside } from './step-card.ts'

/** The character and the explanation beside it. */
const COMPANION_GROUP = { w: 358, h: 160 }
const GAP = 14
/** The camera housing covers the middle of this strip at the top of a display. */
const NOTCH_HEIGHT = 40
/** The character as drawn, without the margin of its window. */
const FIGURE_EDGE = 60
const SPOT_STEP = 10
/** Larger elements are panes and backgrounds. */
const CONTENT_AREA_MAX = 40_000

/** Lays the group out with the character at the end that is nearer to the target, and both on the side facing it. */
export function companionLayout(target: Frame, display: Frame) {
  const { w, h } = COMPANION_GROUP
  const group = placeCardBeside(target, display, w, h, GAP)
  if (!group) return null
  const edge = CHARACTER_WINDOW_EDGE
  const isLeft = group.x + w <= target.x
  const isAbove = group.y + h <= target.y
  const top = isAbove ? group.y : Math.max(group.y, display.y + NOTCH_HEIGHT)
  return {
    group: { ...group, w, h },
    /** The character's centre. */
    mascot: {
      x: group.x + (isLeft ? w - edge / 2 : edge / 2),
      y: group.y + (isAbove ? h - edge / 2 : edge / 2),
    },
    card: { x: group.x + (isLeft ? 0 : edge), y: top, w: w - edge, h: group.y + h - top },
    isLeft,
    isAbove,
  }
}

function coveredArea({ x, y }: Point, content: readonly Frame[]): number {
  const [left, top] = [x - FIGURE_EDGE / 2, y - FIGURE_EDGE / 2]
  return content.reduce((sum, frame) => {
    const w = Math.min(left + FIGURE_EDGE, frame.x + frame.w) - Math.max(left, frame.x)
    const h = Math.min(top + FIGURE_EDGE, frame.y + frame.h) - Math.max(top, frame.y)
    return sum + Math.max(w, 0) * Math.max(h, 0)
  }, 0)
}

/**
 * Returns the character's centre beside a target: the nearest place in the group that covers the least of the elements.
 * A card needs the rest of the group, so beside one the character moves only up and down.
 */
export function companionSpot(
  target: Frame,
  display: Frame,
  elements: readonly Frame[],
  hasCard: boolean,
): Point | null {
  const layout = companionLayout(target, display)
  if (!layout) return null
  const { group, mascot } = layout
  const content = elements.filter(({ w, h }) => w * h <= CONTENT_AREA_MAX)
  const half = CHARACTER_WINDOW_EDGE / 2
  let best = { at: mascot, covered: coveredArea(mascot, content), distance: 0 }
  for (let x = group.x + half; x <= group.x + group.w - half; x += SPOT_STEP)
    for (let y = group.y + half; y <= group.y + group.h - half; y += SPOT_STEP) {
      const at = { x: hasCard ? mascot.x : x, y }
      const [covered, distance] = [coveredArea(at, content), Math.hypot(at.x - mascot.x, at.y - mascot.y)]
      if (covered < best.covered || (covered === best.covered && distance < best.distance))
        best = { at, covered, distance }
    }
  return best.at
}
