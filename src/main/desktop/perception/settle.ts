import type { Display } from '../../../platform/screen.ts'
import { pause } from '../../../shared/util/pause.ts'
import type { Glance } from './capture/screen-capture.ts'
import type { QuietWaitResult } from './live/records.ts'
import type { PerceptionService } from './live/service.ts'
import type { QuietRequest } from './live/waits.ts'

/** A blinking caret changes fewer pixels of a small picture, each by less. */
const CHANGED_PIXELS = 3
const CHANGED_LEVEL = 12
/** Taking a picture is work, so there is a pause between two. */
const LEAST_PAUSE_MS = 30

/** The reach of the pointer's picture around its place. */
const POINTER_PIXELS = 6

/** Whether two glances differ by more than a caret and the user's pointer. */
export function showsChange(before: Glance, after: Glance): boolean {
  if (before.grey.length !== after.grey.length) return true
  const isPointer = (at: number) => {
    const [x, y] = [at % after.width, Math.floor(at / after.width)]
    return [before, after].some(
      ({ pointer }) => Math.max(Math.abs(x - pointer.x), Math.abs(y - pointer.y)) <= POINTER_PIXELS,
    )
  }
  const isMoved = before.pointer.x !== after.pointer.x || before.pointer.y !== after.pointer.y
  let changed = 0
  for (const [at, level] of after.grey.entries())
    if (Math.abs(level - before.grey[at]!) > CHANGED_LEVEL && !(isMoved && isPointer(at))) changed++
  return changed > CHANGED_PIXELS
}

interface SettleDeps {
  live: Pick<PerceptionService, 'waitForQuiet'>
  activeDisplay(): Display
  /** Null when no picture can be taken. */
  glance(display: Display): Promise<Glance | null>
  /** Whether an app or a dialog is known to have come up since then. */
  hasTakenOver(since: number): boolean
}

export type Settle = (request: QuietRequest) => Promise<QuietWaitResult>

/**
 * Returns the wait for the effects of an act: until the screen stands still, at the latest after `maxMs`. Where no
 * helper watches the screen, it compares small pictures.
 */
export function createSettle({ live, activeDisplay, glance, hasTakenOver }: SettleDeps): Settle {
  async function settleByPictures(request: QuietRequest): Promise<QuietWaitResult> {
    const { after, floorMs = 0, quietMs, maxMs, signal } = request
    const started = performance.now()
    const display = activeDisplay()
    let [frames, dirtyFrames] = [0, 0]
    const resultOf = (status: QuietWaitResult['status']): QuietWaitResult => ({
      status,
      frames,
      dirtyFrames,
      elapsedMs: performance.now() - started,
    })

    let before = await glance(display)
    while (before) {
      if (signal?.aborted) return resultOf('aborted')
      await pause(Math.max(LEAST_PAUSE_MS, quietMs))
      // A short wait may allow only the first picture.
      if (performance.now() - started >= maxMs) return resultOf('moving')
      const now = await glance(display)
      if (!now) break
      frames++
      const isMoving = showsChange(before, now)
      if (isMoving) dirtyFrames++
      before = now
      const hasReacted = dirtyFrames > 0 || hasTakenOver(after) || Date.now() >= after + floorMs
      if (!isMoving && hasReacted) return resultOf('quiet')
    }
    // The app needs its time all the same.
    if (frames === 0) await pause(Math.min(floorMs + quietMs, maxMs))
    return { ...resultOf('unavailable'), reason: 'no-picture' }
  }

  return async function settle(request) {
    const watched = await live.waitForQuiet(request)
    return watched.status === 'unavailable' ? settleByPictures(request) : watched
  }
}
