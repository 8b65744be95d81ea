import type { Point, Rectangle, Screen } from '../../../platform/screen.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import { createPoll, type IdleTime, slowerWhileAway } from '../../lifecycle/poll.ts'
import { contains, isFinitePoint } from '../rectangles.ts'
import { pillBounds } from './geometry.ts'
import { guideActive, type IslandModel, menuBarShowsAt, visibleWindow } from './model.ts'
import type { Placement } from './placement.ts'

const CURSOR_POLL_MS = 25
/** Applies while the pointer is out of range or has stopped, unless a task runs. */
export const CURSOR_IDLE_POLL_MS = 100
const CURSOR_IDLE_AFTER_MS = 500
export const DISPLAY_POLL_MS = 500
/** The notch character looks at a pointer that is within this distance of the window. */
const NOTCH_CURSOR_RANGE = 320

interface PointerDeps {
  power: IdleTime
  screen: Pick<Screen, 'pointer'>
  placement: Pick<Placement, 'pollActiveDisplay' | 'forgetPendingDisplay'>
  applyInteractivity(): void
  synthInputHot(): boolean
}

function distanceTo({ x, y, width, height }: Rectangle, point: Point): number {
  return Math.hypot(
    Math.max(x - point.x, 0, point.x - x - width),
    Math.max(y - point.y, 0, point.y - y - height),
  )
}

/** Follows the pointer while the island is on screen, so that only its painted area takes clicks. */
export function createPointerPolls(model: IslandModel, deps: PointerDeps) {
  let sentPoint: Point | null | undefined
  let sentAt = 0

  function sendNotchCursor(pointer: Point, bounds: Rectangle): void {
    const near = distanceTo(bounds, pointer) <= NOTCH_CURSOR_RANGE
    const point = near ? { x: pointer.x - bounds.x, y: pointer.y - bounds.y } : null
    if (sentPoint !== undefined && point?.x === sentPoint?.x && point?.y === sentPoint?.y) return
    sentPoint = point
    sentAt = Date.now()
    emitDomainEvent(model.window, IPC_DOMAIN.island, 'island:cursor', point)
  }

  function pollCursorClaim(): void {
    const window = visibleWindow(model)
    if (!window) return
    const standDown = guideActive(model) && deps.synthInputHot()
    const pointer = deps.screen.pointer()
    if (!isFinitePoint(pointer)) return
    const bounds = window.bounds()
    const inWindow = contains(bounds, pointer)
    const island = model.granted ? pillBounds(model.granted) : bounds
    const overIsland = inWindow && contains(island, pointer) && !menuBarShowsAt(model, pointer)
    const inGutter = inWindow && !overIsland
    const moved = overIsland !== model.pointer.overIsland || inGutter !== model.pointer.inGutter
    if (moved || standDown !== model.phase.standDown) {
      Object.assign(model.pointer, { overIsland, inGutter })
      deps.applyInteractivity()
    }
    if (!standDown) sendNotchCursor(pointer, bounds)
  }

  const idlePollMs = slowerWhileAway(deps.power, CURSOR_IDLE_POLL_MS)
  const cursorPollMs = () =>
    guideActive(model) || Date.now() - sentAt < CURSOR_IDLE_AFTER_MS ? CURSOR_POLL_MS : idlePollMs()

  const cursorPoll = createPoll(cursorPollMs, pollCursorClaim)
  const displayPoll = createPoll(
    slowerWhileAway(deps.power, DISPLAY_POLL_MS),
    deps.placement.pollActiveDisplay,
  )

  return {
    /** A task may move the pointer while the user is away, so its first poll must not wait a second. */
    onGuideChanged(): void {
      if (!cursorPoll.running) return
      cursorPoll.stop()
      cursorPoll.start()
    },

    setCursorPollCadence(on: boolean): void {
      for (const poll of [cursorPoll, displayPoll]) on ? poll.start() : poll.stop()
      if (on) return
      // A hidden page gets no event when the pointer leaves it.
      model.pointer = { overIsland: false, inGutter: false, hoveringPill: false }
      deps.placement.forgetPendingDisplay()
    },

    setHoveringPill(hovering: boolean): void {
      model.pointer.hoveringPill = hovering
      // A page that has just been shown can take the pointer's last place in it for the current one.
      if (hovering && !sentPoint) sentPoint = undefined
      // The page notices the pointer before the next poll does, and a click may follow at once.
      pollCursorClaim()
      deps.applyInteractivity()
    },
  }
}
