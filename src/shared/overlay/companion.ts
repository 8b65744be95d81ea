import { CHARACTER_WINDOW_EDGE } from '../character/sizes.ts'
import type { Frame } from '../desktop/frame.ts'
import { placeCardBeside } from './step-card.ts'

/** The character and the explanation beside it. */
const COMPANION_GROUP = { w: 358, h: 160 }
const GAP = 14
/** The camera housing covers the middle of this strip at the top of a display. */
const NOTCH_HEIGHT = 40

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
