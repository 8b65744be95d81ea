/*
 * Puts the character beside the place of an action and gives it back 900 ms later. Calls share one
 * timer, so a quick series holds the character until 900 ms after the last.
 */
import type { Point, Screen } from '../../../../platform/screen.ts'
import { frameOf } from '../../../../shared/desktop/frame.ts'
import { companionLayout } from '../../../../shared/overlay/companion.ts'
import { isFinitePoint } from '../../rectangles.ts'

const SPOT_SIZE = 16
const RETURN_MS = 900

interface ActionCompanionDeps {
  screen: Pick<Screen, 'displayNearest'>
  setCompanion(centre: Point | null): void
  releaseCompanion(): void
}

/** Returns a function that moves the character beside a point for a moment. */
export function createActionCompanion({ screen, setCompanion, releaseCompanion }: ActionCompanionDeps) {
  let returnTimer: NodeJS.Timeout | undefined

  return function showActionCompanion(point: Point): void {
    if (!isFinitePoint(point)) return
    // The layout takes a rectangle, so the point becomes the middle of one: (100, 50) gives x 92
    // and y 42.
    const spot = { x: point.x - SPOT_SIZE / 2, y: point.y - SPOT_SIZE / 2, w: SPOT_SIZE, h: SPOT_SIZE }
    setCompanion(companionLayout(spot, frameOf(screen.displayNearest(point).bounds))?.mascot ?? null)
    clearTimeout(returnTimer)
    // Without unref, a waiting timer would keep the process alive.
    returnTimer = setTimeout(releaseCompanion, RETURN_MS).unref()
  }
}
