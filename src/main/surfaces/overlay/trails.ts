import type { Point } from '../../../platform/screen.ts'
import type { AppWindow } from '../../../platform/windows.ts'
import { relativeTo } from '../../../shared/desktop/frame.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import { unlessDestroyed } from '../unless-destroyed.ts'
import type { OverlayWindows } from './windows.ts'

interface TrailsDeps {
  overlays: Pick<OverlayWindows, 'ensureOverlayWindowForPoint'>
  getCharacterWindow(): AppWindow | null
  getStageWindow(): AppWindow | null
}

/** The trail of a pointing gesture, and the trail behind the flying character. Points are on the screen. */
export function createTrails({ overlays, getCharacterWindow, getStageWindow }: TrailsDeps) {
  let shown: { window: AppWindow; points: readonly Point[]; listeners: (() => void)[] } | null = null

  function project(): void {
    if (!shown) return
    const { window, points } = shown
    const origin = window.bounds()
    const relative = points.map(({ x, y }) => relativeTo({ x, y }, origin))
    emitDomainEvent(window, IPC_DOMAIN.overlay, 'overlay:swirlTrail', relative)
  }

  function clear(): void {
    for (const stop of shown?.listeners ?? []) stop()
    emitDomainEvent(shown?.window, IPC_DOMAIN.overlay, 'overlay:swirlTrail', null)
    shown = null
  }

  return {
    hasPointingTrail: () => shown !== null,

    /** Shows the trail on the display of its last point. An empty list removes it. */
    showPointingTrail(points: readonly Point[]): void {
      const last = points.at(-1)
      const window = last && overlays.ensureOverlayWindowForPoint(last)
      if (window !== shown?.window) clear()
      if (!window) return
      if (!window.isVisible()) window.showInactive()
      const listeners = shown?.listeners ?? [window.on('moved', project), window.on('resized', project)]
      shown = { window, points, listeners }
      project()
    },

    sendFlightTrailPoint(point: Point): void {
      const stage = unlessDestroyed(getStageWindow())
      if (stage) emitDomainEvent(stage, IPC_DOMAIN.stage, 'stage:trail', relativeTo(point, stage.bounds()))
      const window = !stage && overlays.ensureOverlayWindowForPoint(point)
      if (!window) return
      if (!window.isVisible()) {
        window.showInactive()
        // Both have the same level, so the one that was shown last is on top.
        const character = unlessDestroyed(getCharacterWindow())
        if (character?.isVisible()) character.showInactive()
      }
      emitDomainEvent(window, IPC_DOMAIN.overlay, 'overlay:flightTrail', relativeTo(point, window.bounds()))
    },
  }
}
