/*
 * Creates the character's floating window and passes each later command to the motion object that
 * belongs to it. The motions are kept in a map by window, and a command for null or a closed
 * window finds no entry and does nothing. The companion spot and the ring flag live outside that
 * map, so the motion of a rebuilt window reads the same values. A position set by the user goes to
 * the settings, from which the next window takes its place.
 */
import type { Platform } from '../../../platform/platform.ts'
import type { Point } from '../../../platform/screen.ts'
import type { AppWindow } from '../../../platform/windows.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import type { KeyValueStore } from '../../storage/key-value-store.ts'
import { createFloatingWindow } from '../floating-window.ts'
import { loadOwnPage } from '../own-page.ts'
import type { PageGuard } from '../page-guard.ts'
import { isFinitePoint } from '../rectangles.ts'
import { COLLAPSED, clampToDisplay, defaultRestingPos } from './geometry.ts'
import { type CharacterMotion, createCharacterMotion, type MotionDeps } from './motion.ts'

interface CharacterWindowsDeps
  extends Pick<MotionDeps, 'trails' | 'guideBusy' | 'isListening' | 'ownAreas' | 'isAppShuttingDown'> {
  platform: Pick<Platform, 'application' | 'os' | 'power' | 'screen' | 'windows'>
  settings: Pick<KeyValueStore, 'get' | 'set'>
  hardenPageContents: PageGuard['hardenPageContents']
  registerStealthWindow(window: AppWindow): void
}

export type CharacterWindows = ReturnType<typeof createCharacterWindows>

/** Creates character windows, and controls the current one. The companion spot outlives a rebuilt window. */
export function createCharacterWindows(deps: CharacterWindowsDeps) {
  const { platform, settings } = deps
  // The key type admits null so that callers can pass a window they may not have; no entry is ever
  // stored under null.
  const motions = new Map<AppWindow | null, CharacterMotion>()
  let companionSpot: Point | null = null
  let coachRingActive = false

  // Returns the stored point as it is, even when it lies off the display; the caller clamps it. A
  // missing or malformed value gives the default position.
  function restingPos(): Point {
    try {
      const stored = settings.get('characterPos')
      if (isFinitePoint(stored)) return stored
    } catch {
      // Unreadable settings must not keep the character away.
    }
    return defaultRestingPos(platform.screen)
  }

  return {
    /** Creates the hidden window and loads its page. */
    createCharacterWindow(onRendererGone: () => void): AppWindow {
      const window = createFloatingWindow(platform.windows, {
        title: 'Jarn',
        ...clampToDisplay(platform.screen, restingPos(), COLLAPSED),
        movable: true,
        focusable: false,
        // The page also speaks and listens while the character is hidden.
        page: { name: 'character', throttleWhenHidden: false },
      })
      deps.registerStealthWindow(window)
      window.setClickThrough(true, true)
      const motion = createCharacterMotion(window, {
        platform,
        trails: deps.trails,
        guideBusy: deps.guideBusy,
        isListening: deps.isListening,
        ownAreas: deps.ownAreas,
        isAppShuttingDown: deps.isAppShuttingDown,
        // Functions rather than values, so the motion sees changes made after it was created.
        companionSpot: () => companionSpot,
        coachRingActive: () => coachRingActive,
        onMovedByUser: (position) => settings.set('characterPos', position),
      })
      motions.set(window, motion)
      // Without this, the map would hold closed windows and commands would still reach their
      // motions.
      window.on('closed', () => motions.delete(window))
      for (const event of ['show', 'hide'] as const) {
        window.on(event, () =>
          emitDomainEvent(window, IPC_DOMAIN.settings, 'jarn:characterVisible', window.isVisible()),
        )
      }
      deps.hardenPageContents(window.page, { name: 'character', recreate: onRendererGone })
      // Loading is not awaited, so the caller gets the window before its page is ready. A failed
      // load is logged and the window stays.
      loadOwnPage(platform, window).catch((error) =>
        console.warn('[jarn-desktop] the character could not be loaded:', error),
      )
      return window
    },

    ensureCharacterFollow: (window: AppWindow | null) => motions.get(window)?.resumeFollow(),
    exitTextInputMode: (window: AppWindow | null) => motions.get(window)?.exitTextInputMode(),
    setCharacterEngaged: (window: AppWindow | null, engaged: boolean) =>
      motions.get(window)?.setCharacterEngaged(engaged),
    setCharacterScale: (window: AppWindow | null, scale: number) =>
      motions.get(window)?.setCharacterScale(scale),

    /** Sends the character to a point on the screen; null returns it to the pointer. */
    setOutlineCompanionPosition(window: AppWindow | null, position: Point | null): void {
      // A point with NaN or an infinite coordinate is dropped and the earlier spot stays. Null
      // passes, because it has a meaning of its own.
      if (position && !isFinitePoint(position)) return
      // Rounding comes before the comparison, so 200.4 after 200 counts as the same spot and
      // starts no new flight. Two nulls compare equal as well.
      const spot = position && { x: Math.round(position.x), y: Math.round(position.y) }
      if (spot?.x === companionSpot?.x && spot?.y === companionSpot?.y) return
      // Saved before the motion is looked at: an open card does not move now, but can read the
      // spot once it has collapsed.
      companionSpot = spot
      const motion = motions.get(window)
      if (!motion?.isCollapsed()) return
      // A spot brings a hidden character into view without taking the keyboard. Clearing the spot
      // leaves it hidden.
      if (spot && !window?.isVisible()) window?.showInactive()
      motion.resumeFollow()
    },

    setCoachRingActive(active: boolean): void {
      coachRingActive = active
    },
  }
}
