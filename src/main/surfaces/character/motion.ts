/*
 * Switches one window between a collapsed form, which lets clicks through and glides by means of
 * `createFollow`, and two larger forms that take clicks and stay put. A swirl of the pointer, seen
 * during the glide, or a call to `setCharacterEngaged` leads to `grow`; `collapseAt` leads back
 * and resumes the glide. Both, like the glide itself, move the window through `place`. It keeps
 * the requested rectangle in `lastPlaced`, against which later readings of the window are
 * compared.
 */
import type { Platform } from '../../../platform/platform.ts'
import type { Point, Rectangle } from '../../../platform/screen.ts'
import type { AppWindow } from '../../../platform/windows.ts'
import { CHARACTER_SCALE_MS } from '../../../shared/character/sizes.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { clamp } from '../../../shared/util/clamp.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import { centerOf, logicalRect, quantizationSlop, sameRectangle } from '../rectangles.ts'
import { createFollow } from './follow.ts'
import {
  COLLAPSED,
  clampToDisplay,
  EXPANDED,
  type Size,
  sharingBottomRight,
  square,
  TEXT_INPUT,
  topLeftAround,
} from './geometry.ts'
import { createSwirlDetector } from './swirl.ts'

interface CharacterTrails {
  sendFlightTrailPoint(center: Point): void
  /** An empty list removes the trail. */
  showPointingTrail(points: Point[]): void
}

export interface MotionDeps {
  platform: Pick<Platform, 'os' | 'power' | 'screen'>
  trails: CharacterTrails
  companionSpot(): Point | null
  coachRingActive(): boolean
  /** Where Jarn's other windows are. */
  ownAreas(): Rectangle[]
  /** No swirl is detected while a task runs: the pointer may be Jarn's own. */
  guideBusy(): boolean
  isListening(): boolean
  isAppShuttingDown(): boolean
  onMovedByUser(position: Point): void
}

export type CharacterMotion = ReturnType<typeof createCharacterMotion>

/** Moves and sizes one character window: following, resting, as a conversation card or as a text field. */
export function createCharacterMotion(window: AppWindow, deps: MotionDeps) {
  const { os, power, screen } = deps.platform
  const { settings } = IPC_DOMAIN
  const detectSwirl = createSwirlDetector()
  let form: 'collapsed' | 'engaged' | 'text-input' = 'collapsed'
  let scale = 1
  // Side of the collapsed window in use. It lags behind `scale` while a shrink is waiting for its
  // timer.
  let edge = COLLAPSED.width
  let lastPlaced = window.bounds()
  let shrinkTimer: NodeJS.Timeout | undefined
  let swirlTrailShown = false

  const bounds = () => logicalRect(window.bounds(), lastPlaced, quantizationSlop(os.name))

  // Records the rectangle first, so that a 'moved' event caused by `setBounds` is compared with
  // the new place and not taken for the user's move.
  function place(rectangle: Rectangle): void {
    lastPlaced = rectangle
    window.setBounds(rectangle)
  }

  const follow = createFollow({
    power,
    screen,
    position: bounds,
    edge: () => edge,
    moveTo: ({ x, y }) => place({ x, y, ...square(edge) }),
    companionSpot: deps.companionSpot,
    ownAreas: deps.ownAreas,
    isBusy: () => deps.guideBusy() || deps.isListening(),
    // Only the opacity changes: hiding the window would fire 'hide' and stop the follow loop,
    // which also has to notice when the typing ends.
    giveWay: (on) => window.setOpacity(on ? 0 : 1),
    holdsStill: deps.coachRingActive,
    isAppShuttingDown: deps.isAppShuttingDown,
    onPointer: watchForSwirl,
    sendFlightTrailPoint: deps.trails.sendFlightTrailPoint,
  })

  // Can be called at any time: a larger form stays where it is, and a hidden window starts
  // following on its next 'show'.
  function resumeFollow(): void {
    if (form === 'collapsed' && window.isVisible()) follow.start()
  }

  function watchForSwirl(pointer: Point): void {
    const reading = deps.guideBusy() ? { kind: 'none' as const } : detectSwirl(pointer, Date.now())
    // The empty list is sent once, when a swirl stops forming, and not on each tick without one.
    if (reading.kind === 'forming') deps.trails.showPointingTrail(reading.points)
    else if (swirlTrailShown) deps.trails.showPointingTrail([])
    swirlTrailShown = reading.kind === 'forming'
    if (reading.kind !== 'swirl') return
    const { turns, width, height, samples } = reading
    console.log(
      `[jarn-desktop] swirl detected → text input (turns=${turns.toFixed(2)}, bbox=${Math.round(width)}x${Math.round(height)}, pts=${samples})`,
    )
    emitDomainEvent(window, settings, 'jarn:swirl')
    // Stops the glide from within its own tick, which checks for this after `onPointer` and then
    // leaves the larger window alone.
    grow('text-input', TEXT_INPUT)
    // Collapsing made the window unfocusable, so this has to come before `focus`.
    window.setFocusable(true)
    window.show()
    window.focus()
  }

  // Also cancels a waiting shrink, which would otherwise squeeze a window that has grown in the
  // meantime back into a square.
  function resetScale(): void {
    clearTimeout(shrinkTimer)
    scale = 1
    emitDomainEvent(window, settings, 'jarn:characterScale', 1)
  }

  // Keeps the bottom-right corner in place as far as the display allows: with that corner at
  // (1000, 700), the 380 by 320 card starts at (620, 380).
  function grow(into: typeof form, size: Size): void {
    form = into
    follow.stop()
    resetScale()
    window.setClickThrough(false)
    place(clampToDisplay(screen, sharingBottomRight(bounds(), size), size))
  }

  // `form` and `edge` have to be set before `resumeFollow`, which refuses any other form and
  // starts a glide that places squares of this edge.
  function collapseAt(topLeft: Point): void {
    form = 'collapsed'
    edge = COLLAPSED.width
    place(clampToDisplay(screen, topLeft, COLLAPSED))
    window.setClickThrough(true, true)
    window.setFocusable(false)
    resumeFollow()
  }

  // Resizes around the centre: going from scale 1 to 1.5 moves the top-left corner out by a
  // quarter of the unscaled width. A running glide is restarted because it would otherwise go on
  // from the old corner.
  function resizeToScale(): void {
    edge = Math.ceil(COLLAPSED.width * scale)
    const { x, y } = topLeftAround(centerOf(bounds()), square(edge))
    place({ x: Math.round(x), y: Math.round(y), ...square(edge) })
    if (follow.gliding()) follow.start()
  }

  window.on('show', resumeFollow)
  window.on('hide', follow.stop)
  // Reports only what the user did: steps of the glide and placements made here, such as a resize
  // at rest, are filtered out.
  window.on('moved', () => {
    const now = bounds()
    if (form !== 'collapsed' || follow.gliding() || sameRectangle(now, lastPlaced)) return
    deps.onMovedByUser({ x: now.x, y: now.y })
  })
  const stopFollowingDisplays = screen.on('displays-changed', resumeFollow)
  window.on('closed', () => {
    follow.stop()
    clearTimeout(shrinkTimer)
    stopFollowingDisplays()
  })

  return {
    resumeFollow,
    isCollapsed: () => form === 'collapsed',

    exitTextInputMode(): void {
      if (form === 'text-input') collapseAt(sharingBottomRight(bounds(), COLLAPSED))
    },

    setCharacterEngaged(engaged: boolean): void {
      // Disengaging does nothing to a text field, which is left through `exitTextInputMode`
      // instead.
      if (engaged === (form === 'engaged')) return
      if (engaged) {
        grow('engaged', EXPANDED)
        window.setFocusable(false)
      } else {
        resetScale()
        collapseAt(bounds())
      }
    },

    /** The window grows before the page's character does, and shrinks after it, so that nothing is clipped. */
    setCharacterScale(wanted: number): void {
      // Limits the scale to 1 to 4: 0.5 becomes 1 and 9 becomes 4, while NaN and infinity fall
      // back to 1.
      const next = Number.isFinite(wanted) ? clamp(wanted, 1, 4) : 1
      if (form !== 'collapsed' || next === scale) return
      clearTimeout(shrinkTimer)
      const grows = next > scale
      scale = next
      if (grows) resizeToScale()
      else shrinkTimer = setTimeout(resizeToScale, CHARACTER_SCALE_MS)
      emitDomainEvent(window, settings, 'jarn:characterScale', scale)
    },
  }
}
