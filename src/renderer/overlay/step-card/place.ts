import type { Point } from '../../../shared/desktop/frame.ts'
import type { OverlayRing } from '../../../shared/ipc/overlay.ts'
import { companionLayout } from '../../../shared/overlay/companion.ts'
import { placeCardBeside } from '../../../shared/overlay/step-card.ts'
import { clamp } from '../../../shared/util/clamp.ts'

const INSET = 8

/** Returns the card's corner, leaving room for the character between it and the ring. Null when it fits nowhere. */
export function placeOnRing(ring: OverlayRing, { w, h }: { w: number; h: number }): Point | null {
  const display = ring.displayBounds
  const layout = companionLayout(ring, display)
  if (!layout) return placeCardBeside(ring, display, w, h)
  const { card, isLeft, isAbove } = layout
  return {
    x: isLeft ? card.x + card.w - w : card.x,
    y: clamp(isAbove ? card.y + card.h - h : card.y, display.y + INSET, display.y + display.h - h - INSET),
  }
}
