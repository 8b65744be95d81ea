import { CHARACTER_WINDOW_EDGE } from '../character/sizes.ts'
import { type Frame, grown, liesInside, type Point } from '../desktop/frame.ts'
import { clamp } from '../util/clamp.ts'

/** The character and the explanation beside it. */
const COMPANION_GROUP = { w: 358, h: 160 }
const GAP = 14
const INSET = 8

/** Returns the group's top-left corner: right of the target, else left, below or above. Null when none fits. */
function placeElementCompanionGroup(target: Frame, display: Frame): Point | null {
  const { w, h } = COMPANION_GROUP
  const room = grown(display, -INSET)
  const x = clamp(target.x, room.x, room.x + room.w - w)
  const y = clamp(target.y, room.y, room.y + room.h - h)
  const places = [
    { x: target.x + target.w + GAP, y },
    { x: target.x - w - GAP, y },
    { x, y: target.y + target.h + GAP },
    { x, y: target.y - h - GAP },
  ]
  return places.find((place) => liesInside({ ...place, w, h }, room)) ?? null
}

/** Lays the group out with the character at the end that is nearer to the target, and both on the side facing it. */
export function companionLayout(target: Frame, display: Frame) {
  const group = placeElementCompanionGroup(target, display)
  if (!group) return null
  const { w, h } = COMPANION_GROUP
  const edge = CHARACTER_WINDOW_EDGE
  const isLeft = group.x + w <= target.x
  const isAbove = group.y + h <= target.y
  return {
    /** The character's centre. */
    mascot: {
      x: group.x + (isLeft ? w - edge / 2 : edge / 2),
      y: group.y + (isAbove ? h - edge / 2 : edge / 2),
    },
    card: { x: group.x + (isLeft ? 0 : edge), y: group.y, w: w - edge, h },
    isLeft,
    isAbove,
  }
}
