import { type DragSession, SLOP } from './drag.ts'

export type Direction = 'left' | 'right' | 'up' | 'down'
type Axis = 'x' | 'y'

interface Vector {
  x: number
  y: number
}

/** A swipe counts from this distance, or from this speed in pixels for each millisecond. */
const SWIPE_DISTANCE = 40
const FLICK_SPEED = 0.3

const AXES: Record<Direction, Axis> = { left: 'x', right: 'x', up: 'y', down: 'y' }

/** How far a vector points in a direction. */
const along = ({ x, y }: Vector, direction: Direction) => ({ left: -x, right: x, up: -y, down: y })[direction]

/** The axis of a movement: nothing while it is too short, and null when no allowed direction lies on it. */
export function swipeAxis({ x, y }: Vector, directions: Direction[]): Axis | null | undefined {
  if (Math.hypot(x, y) < SLOP) return undefined
  const axis = Math.abs(x) > Math.abs(y) ? 'x' : 'y'
  return directions.some((direction) => AXES[direction] === axis) ? axis : null
}

/** The direction in which a movement went far or fast enough, or null. */
export const swipeOutcome = (moved: Vector, velocity: Vector, directions: Direction[]): Direction | null =>
  directions.find((direction) => {
    const distance = along(moved, direction)
    return distance >= SWIPE_DISTANCE || (distance > SLOP && along(velocity, direction) >= FLICK_SPEED)
  }) ?? null

/** Where a swiped element stands. Towards a direction that isn't allowed it follows only a little. */
function swipeOffset(moved: Vector, axis: Axis, directions: Direction[]): Vector {
  const isAllowed = directions.some((direction) => AXES[direction] === axis && along(moved, direction) > 0)
  const distance = isAllowed ? moved[axis] : Math.sign(moved[axis]) * Math.sqrt(Math.abs(moved[axis]))
  return { x: 0, y: 0, [axis]: distance }
}

interface SwipeCallbacks {
  onStart(axis: Axis): void
  onMove(offset: Vector): void
  onEnd(direction: Direction | null, event: Event): void
}

/** Follows a press as a swipe once it has moved along an allowed axis. Until then it may still be a click or a scroll. */
export function trackSwipe(
  drags: DragSession,
  el: HTMLElement,
  down: PointerEvent,
  directions: Direction[],
  { onStart, onMove, onEnd }: SwipeCallbacks,
) {
  const movedTo = (event: PointerEvent) => ({
    x: event.clientX - down.clientX,
    y: event.clientY - down.clientY,
  })

  let axis: Axis = 'x'
  let [earlier, later] = [down, down]
  const onAxis = (event: PointerEvent) => ({ x: 0, y: 0, [axis]: movedTo(event)[axis] })

  drags.startOnMove(el, down, {
    pick(move) {
      const found = swipeAxis(movedTo(move), directions)
      if (!found) return found === null ? false : undefined
      axis = found
      later = move
      onStart(axis)
      return true
    },
    onMove({ event }) {
      earlier = later
      later = event
      onMove(swipeOffset(movedTo(event), axis, directions))
    },
    onEnd(event, canceled) {
      const elapsed = Math.max(1, later.timeStamp - earlier.timeStamp)
      const [from, to] = [onAxis(earlier), onAxis(later)]
      const velocity = { x: (to.x - from.x) / elapsed, y: (to.y - from.y) / elapsed }
      onEnd(canceled ? null : swipeOutcome(onAxis(event), velocity, directions), event)
    },
  })
}
