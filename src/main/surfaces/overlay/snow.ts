import type { Screen } from '../../../platform/screen.ts'
import {
  isWinterSnowStopPayload,
  SNOW_FADE_OUT_MS,
  type SnowPayload,
  snowDuration,
} from '../../../shared/overlay/snow/state.ts'
import { asObject } from '../../../shared/util/json.ts'
import type { OverlayCanvas } from './canvas.ts'

const STOP: SnowPayload = { action: 'stop', active: false }

interface SnowDeps {
  screen: Pick<Screen, 'displayNearest' | 'pointer'>
  canvas: OverlayCanvas
  tellCharacter(snow: SnowPayload): void
}

/** Snow over the display under the pointer. */
export function createSnow({ screen, canvas, tellCharacter }: SnowDeps) {
  let state: 'off' | 'falling' | 'fading' = 'off'
  let endTimer: NodeJS.Timeout | undefined
  canvas.addLayer({ isInUse: () => state !== 'off' })

  function endAfter(delayMs: number): void {
    endTimer = setTimeout(() => {
      state = 'off'
      canvas.hideIfUnused()
    }, delayMs).unref()
  }

  /** Returns whether snow was falling. */
  function stopSnow(): boolean {
    const wasFalling = state === 'falling'
    tellCharacter(STOP)
    if (!wasFalling) return false
    state = 'fading'
    canvas.send('overlay:snow', STOP)
    clearTimeout(endTimer)
    endAfter(SNOW_FADE_OUT_MS + 250)
    return true
  }

  return {
    stopSnow,

    setSnow(request: unknown): { ok: boolean; active: boolean; durationMs?: number } {
      if (isWinterSnowStopPayload(request)) {
        stopSnow()
        return { ok: true, active: false }
      }
      const origin =
        state === 'falling' && canvas.isVisible()
          ? canvas.show()
          : canvas.showBesideOutlines(screen.displayNearest(screen.pointer()).bounds)
      if (!origin) return { ok: false, active: false }
      const durationMs = snowDuration(asObject(request)?.durationMs)
      const timed = durationMs ? { durationMs } : {}
      state = 'falling'
      clearTimeout(endTimer)
      canvas.send('overlay:snow', { action: 'start', active: true, ...timed })
      // The page ends a timed snowfall by itself.
      if (durationMs) endAfter(durationMs + 500)
      return { ok: true, active: true, ...timed }
    },
  }
}
