/*
 * Runs snowfall as a small state machine on the shared overlay: off, then endless or timed, then
 * fading, then off again. One timer ends both a timed snowfall and a fade, so it is cleared before
 * a new phase takes over. The layer counts as in use until that timer fires, which keeps the
 * overlay up through the fade.
 */
import type { Screen } from '../../../platform/screen.ts'
import {
  isWinterSnowStopPayload,
  SNOW_FADE_OUT_MS,
  type SnowPayload,
  snowDuration,
} from '../../../shared/overlay/snow/state.ts'
import { asObject } from '../../../shared/util/json.ts'
import type { OverlayCanvas } from './canvas.ts'

const START: SnowPayload = { action: 'start', active: true }
const STOP: SnowPayload = { action: 'stop', active: false }

interface SnowDeps {
  screen: Pick<Screen, 'displayNearest' | 'pointer'>
  canvas: OverlayCanvas
  tellCharacter(snow: SnowPayload): void
}

/** Snow over the display under the pointer. */
export function createSnow({ screen, canvas, tellCharacter }: SnowDeps) {
  let state: 'off' | 'endless' | 'timed' | 'fading' = 'off'
  let endTimer: NodeJS.Timeout | undefined
  canvas.addLayer({
    isInUse: () => state !== 'off',
    // Timed snow is not sent again, because a new page would start its time over.
    repaint() {
      if (state === 'endless' && canvas.show()) canvas.send('overlay:snow', START)
    },
  })
  // Fading doesn't count, so a second stop neither sends another stop nor restarts the fade timer.
  const isFalling = () => state === 'endless' || state === 'timed'

  function endAfter(delayMs: number): void {
    endTimer = setTimeout(() => {
      state = 'off'
      canvas.hideIfUnused()
    }, delayMs).unref()
  }

  function stopSnow(): void {
    tellCharacter(STOP)
    if (!isFalling()) return
    state = 'fading'
    canvas.send('overlay:snow', STOP)
    clearTimeout(endTimer)
    endAfter(SNOW_FADE_OUT_MS + 250)
  }

  return {
    stopSnow,

    setSnow(request: unknown): { ok: boolean; active: boolean; durationMs?: number } {
      if (isWinterSnowStopPayload(request)) {
        stopSnow()
        return { ok: true, active: false }
      }
      // The pointer's display is looked up for new or hidden snow; a change to visible falling
      // snow does not ask for it.
      const origin =
        isFalling() && canvas.isVisible()
          ? canvas.show()
          : canvas.showBesideOutlines(screen.displayNearest(screen.pointer()).bounds)
      if (!origin) return { ok: false, active: false }
      const durationMs = snowDuration(asObject(request)?.durationMs)
      const timed = durationMs ? { durationMs } : {}
      state = durationMs ? 'timed' : 'endless'
      // Otherwise the end of an earlier snowfall or fade would switch this one off midway.
      clearTimeout(endTimer)
      canvas.send('overlay:snow', { ...START, ...timed })
      // The page ends a timed snowfall by itself.
      if (durationMs) endAfter(durationMs + 500)
      return { ok: true, active: true, ...timed }
    },
  }
}
