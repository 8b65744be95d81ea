import type { Point } from '../../../../platform/screen.ts'
import { type Frame, grown, validFrame } from '../../../../shared/desktop/frame.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { type JsonObject, numberOr } from '../../../../shared/util/json.ts'
import { createListeners } from '../../../../shared/util/listeners.ts'
import { type DirtyRect, isDirtyRect } from '../geometry.ts'
import { ChangeLog, type ScreenChange, touches } from './change-log.ts'
import { createWatchProcess, type WatchProcessDeps } from './watch-process.ts'

const WATCH_FPS = 6
const MAX_WAIT_MS = 30_000
const POINT_RADIUS_PT = 12

export interface ChangeWaitResult {
  changed: boolean
  at: number | null
  dirty: DirtyRect[]
  available: boolean
  observedFrom: number | null
  observedTo: number | null
}

/** One run of the helper, from its ready line on. */
interface Watch {
  changes: ChangeLog
  display: DirtyRect | undefined
  observedFrom: number
  observedTo: number
}

const log = (line: string) => console.log(`[jarn-desktop] screen-change: ${line}`)

/** Which rectangles of the display have changed, on macOS. Nothing here throws. */
export function createScreenChangeFeed(deps: WatchProcessDeps) {
  const waiters = createListeners<[]>('[jarn-desktop] screen-change')
  let watch: Watch | undefined

  function apply({ ready, t, status, dirty, bounds }: JsonObject): void {
    const at = numberOr(t, Date.now())
    if (ready === true) {
      const display = isDirtyRect(bounds) ? bounds : undefined
      watch = { changes: new ChangeLog(at), display, observedFrom: at, observedTo: at }
    } else if (watch && at === t && typeof status === 'string') {
      watch.observedTo = Math.max(watch.observedTo, at)
      if (status === 'complete')
        watch.changes.push({ at, dirty: Array.isArray(dirty) ? dirty.filter(isDirtyRect) : [] })
    }
  }

  const helper = createWatchProcess(deps, {
    label: 'watch',
    fps: WATCH_FPS,
    log,
    fallback: 'falling back to the capture poll',
    inUse: () => waiters.size > 0,
    onLines(lines) {
      lines.forEach(apply)
      waiters.emit()
    },
    onGap: () => watch?.changes.push({ at: Date.now(), dirty: [] }),
    onGone() {
      watch = undefined
      waiters.emit()
    },
  })

  /** Resolves at the next output or exit of the helper, or after the time. */
  function nextNews(ms: number): Promise<void> {
    return new Promise((resolve) => {
      const timer = setTimeout(done, ms).unref()
      const unsubscribe = waiters.add(done)
      function done(): void {
        clearTimeout(timer)
        unsubscribe()
        resolve()
      }
    })
  }

  async function ensureRunning(): Promise<boolean> {
    if (!helper.start()) return false
    while (!watch && helper.isRunning()) await nextNews(MAX_WAIT_MS)
    return watch !== undefined
  }

  const sees = (region?: Frame | null) =>
    !!watch && (!region || !watch.display || touches(watch.display, region))
  const observed = () => ({
    observedFrom: watch?.observedFrom ?? null,
    observedTo: watch?.observedTo ?? null,
  })

  function resultOf(change: ScreenChange | null, available: boolean): ChangeWaitResult {
    const times = available ? observed() : { observedFrom: null, observedTo: null }
    return {
      changed: change !== null,
      at: change?.at ?? null,
      dirty: change?.dirty ?? [],
      available,
      ...times,
    }
  }

  /** Null when the feed can't tell. Never starts the helper. */
  function rectsSince(frameAt: number, region: Frame): DirtyRect[] | null {
    if (!watch || !sees(region)) return null
    helper.touch()
    return watch.changes.rectsSince(frameAt, region)
  }

  return {
    rectsSince,
    keepWatching: () => void helper.start(),
    stop: helper.stop,

    staleAt(frameAt: number, { x, y }: Point): boolean | null {
      const rects = rectsSince(frameAt, grown({ x, y, w: 0, h: 0 }, POINT_RADIUS_PT))
      return rects && rects.length > 0
    },

    async changeState() {
      return {
        available: await ensureRunning(),
        lastChangeAt: watch?.changes.lastChangeAt ?? null,
        ...observed(),
      }
    },

    /** Resolves with the first change of the region since `sinceTs`, or without one after `timeoutMs`. */
    async waitChange(
      input: { sinceTs?: unknown; timeoutMs?: unknown; region?: unknown } = {},
    ): Promise<ChangeWaitResult> {
      const since = numberOr(input.sinceTs, Date.now())
      const region = validFrame(input.region)
      if (input.region && !region)
        log(
          `ignoring malformed region ${JSON.stringify(input.region).slice(0, 120)}, answering for the whole display`,
        )
      await ensureRunning()
      const deadline = Date.now() + clamp(Number(input.timeoutMs) || 0, 0, MAX_WAIT_MS)
      while (watch && sees(region)) {
        const change = watch.changes.changedSince(since, region)
        if (change || Date.now() >= deadline) return resultOf(change, true)
        await nextNews(deadline - Date.now())
      }
      return resultOf(null, false)
    },
  }
}
