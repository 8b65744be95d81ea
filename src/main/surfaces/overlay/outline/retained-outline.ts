import { type Frame, sameFrame } from '../../../../shared/desktop/frame.ts'
import {
  startTargetWatch,
  type TargetWatchDeps,
  type WatchBoundsRequest,
  type WatchBoundsUpdate,
} from './target-watch.ts'

const BIND_TIMEOUT_MS = 1500
/** Longer than the time between two reads of the owner window. */
const MOVING_MS = 1000

/** An outline's binding to a native element. */
export interface RetainedOutline {
  status(): WatchBoundsUpdate['status']
  /** Null unless the element is visible. */
  rect(): Frame | null
  /** While this is true, the last read of the owner window's rectangle may be out of date. */
  isMoving(): boolean
  /** Sets the one listener, and calls it at once. */
  listen(listener: () => void): void
  stop(): void
}

export type BindRetainedOutline = (request: WatchBoundsRequest) => Promise<RetainedOutline | null>

/** Resolves to null unless the helper's first update finds the element. */
export function bindRetainedOutline(
  deps: TargetWatchDeps,
  request: WatchBoundsRequest,
): Promise<RetainedOutline | null> {
  const { promise, resolve } = Promise.withResolvers<RetainedOutline | null>()
  let latest: WatchBoundsUpdate | undefined
  let listener = () => {}
  let movedAt = Number.NEGATIVE_INFINITY

  const binding: RetainedOutline = {
    status: () => latest?.status ?? 'unavailable',
    rect: () => (latest?.status === 'matched' ? latest.bbox : null),
    isMoving: () => Date.now() - movedAt < MOVING_MS,
    listen(next) {
      listener = next
      next()
    },
    stop: () => watch?.stop(),
  }

  function settle(): void {
    clearTimeout(deadline)
    if (!binding.rect()) binding.stop()
    resolve(binding.rect() && binding)
  }

  const deadline = setTimeout(settle, BIND_TIMEOUT_MS)
  const watch = startTargetWatch(deps, request, (update) => {
    const [isFirst, before] = [!latest, binding.rect()]
    latest = update
    if (isFirst) return settle()
    if (update.status === 'matched' && !(before && sameFrame(before, update.bbox))) movedAt = Date.now()
    listener()
  })
  if (!watch) settle()
  return promise
}
