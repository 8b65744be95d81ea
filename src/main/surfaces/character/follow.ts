import type { Point, Rectangle, Screen } from '../../../platform/screen.ts'
import { createPoll, type IdleTime, slowerWhileAway } from '../../lifecycle/poll.ts'
import { isFinitePoint, sameRectangle } from '../rectangles.ts'
import {
  besideArea,
  COLLAPSED,
  clampToDisplay,
  overlaps,
  square,
  topLeftAround,
  trailingTopLeft,
} from './geometry.ts'

export const FOLLOW_MS = 16
export const IDLE_WATCH_MS = 100
const IDLE_SETTLE_TICKS = 20
const GLIDE = 0.22
const TRAIL_MIN_STEP_PX = 3
/** Input for this long while the pointer rests counts as typing. */
const TYPING_MS = 1500
/** A pause of this length between two words does not bring the character back. */
const TYPING_PAUSE_SECONDS = 3

interface FollowDeps {
  power: IdleTime
  screen: Pick<Screen, 'pointer' | 'displayNearest'>
  position(): Point
  edge(): number
  moveTo(topLeft: Point): void
  companionSpot(): Point | null
  /** Where Jarn's windows are, which the character must not cover while it follows the pointer. */
  ownAreas(): Rectangle[]
  /** While a task runs or the character listens, keys don't mean that the user types. */
  isBusy(): boolean
  /** Hides the character from the text that the user types, or shows it again. */
  giveWay(on: boolean): void
  /** True while a tracked ring is shown: the character must not cover it. */
  holdsStill(): boolean
  isAppShuttingDown(): boolean
  onPointer(pointer: Point): void
  sendFlightTrailPoint(center: Point): void
}

const samePoint = (a: Point, b: Point | null) => a.x === b?.x && a.y === b.y

/** Glides the window after the pointer or to its companion spot, and polls slowly once both are at rest. */
export function createFollow(deps: FollowDeps) {
  const { screen } = deps
  /** The glide's position, with fractions. */
  let followPos: Point = { x: 0, y: 0 }
  let lastCursor: Point | null = null
  let lastArea: Rectangle | undefined
  let idleTicks = 0
  let givesWay = false
  /** When there was last no input while the pointer rested. */
  let quietAt = 0

  /** Returns true when the window moved. */
  function glideToward(target: Point, leavesTrail: boolean): boolean {
    followPos = {
      x: followPos.x + (target.x - followPos.x) * GLIDE,
      y: followPos.y + (target.y - followPos.y) * GLIDE,
    }
    const before = deps.position()
    const next = { x: Math.round(followPos.x), y: Math.round(followPos.y) }
    if (samePoint(next, before)) return false
    deps.moveTo(next)
    const after = deps.position()
    const step = Math.hypot(after.x - before.x, after.y - before.y)
    if (leavesTrail && step >= TRAIL_MIN_STEP_PX) {
      deps.sendFlightTrailPoint({ x: after.x + deps.edge() / 2, y: after.y + deps.edge() / 2 })
    }
    return step > 0
  }

  const coveredArea = (place: Point) =>
    deps.ownAreas().find((area) => overlaps({ ...place, ...COLLAPSED }, area))
  function besidePointer(pointer: Point): Point {
    const place = trailingTopLeft(pointer)
    lastArea = coveredArea(place)
    return lastArea ? besideArea(screen, place, COLLAPSED, lastArea) : place
  }
  /** A window may open over a character at rest, move there or close. */
  function areaHasChanged(pointer: Point): boolean {
    const area = coveredArea(trailingTopLeft(pointer))
    return area && lastArea ? !sameRectangle(area, lastArea) : area !== lastArea
  }

  function setGivesWay(on: boolean): void {
    if (on === givesWay) return
    givesWay = on
    deps.giveWay(on)
  }
  function watchTyping(): void {
    if (deps.power.idleSeconds() > (givesWay ? TYPING_PAUSE_SECONDS : 0)) quietAt = Date.now()
    setGivesWay(!deps.isBusy() && Date.now() - quietAt > TYPING_MS)
  }

  const following = createPoll(FOLLOW_MS, () => {
    if (deps.isAppShuttingDown()) return stop()
    const spot = deps.companionSpot()
    const pointer = screen.pointer()
    if ((deps.holdsStill() && !spot) || !isFinitePoint(pointer)) return
    deps.onPointer(pointer)
    // A swirl has just turned the window into a text field.
    if (!following.running) return
    const pointerMoved = !spot && !samePoint(pointer, lastCursor)
    lastCursor = { ...pointer }
    const size = spot ? square(deps.edge()) : COLLAPSED
    const target = clampToDisplay(screen, spot ? topLeftAround(spot, size) : besidePointer(pointer), size)
    const windowMoved = glideToward(target, spot !== null)
    idleTicks = pointerMoved || windowMoved ? 0 : idleTicks + 1
    if (idleTicks < IDLE_SETTLE_TICKS) return
    following.stop()
    quietAt = Date.now()
    idleWatch.start()
  })

  const idleWatch = createPoll(slowerWhileAway(deps.power, IDLE_WATCH_MS), () => {
    if (deps.isAppShuttingDown()) return stop()
    if (deps.companionSpot()) return
    const pointer = screen.pointer()
    if (!samePoint(pointer, lastCursor) || areaHasChanged(pointer)) start()
    else watchTyping()
  })

  /** Also restarts a running glide from where the window is now. */
  function start(): void {
    idleWatch.stop()
    setGivesWay(false)
    followPos = deps.position()
    idleTicks = 0
    following.start()
  }

  function stop(): void {
    following.stop()
    idleWatch.stop()
    setGivesWay(false)
  }

  return { start, stop, gliding: () => following.running }
}
