import type { Frame } from '../../../../shared/desktop/frame.ts'
import { overlapArea } from '../../windows/frame.ts'
import type { DirtyRect } from '../geometry.ts'

export const LOG_KEEP_MS = 60_000
const LOG_KEEP_MAX = 600

export interface ScreenChange {
  at: number
  /** Empty for a change of unknown extent. */
  dirty: DirtyRect[]
}

export const touches = ([x, y, w, h]: DirtyRect, region: Frame): boolean =>
  overlapArea({ x, y, w, h }, region) > 0

/** The event with only the rectangles that touch the region; null when it is too early or elsewhere. */
function eventMatches(
  { at, dirty }: ScreenChange,
  since: number,
  region?: Frame | null,
): ScreenChange | null {
  const touching = region ? dirty.filter((rect) => touches(rect, region)) : dirty
  return at >= since && (dirty.length === 0 || touching.length > 0) ? { at, dirty: touching } : null
}

/** The recent changes of the screen, without a gap since `from`. */
export class ChangeLog {
  readonly #events: ScreenChange[] = []
  #from: number
  #lastChangeAt: number | null = null

  constructor(from: number) {
    this.#from = from
  }

  get lastChangeAt(): number | null {
    return this.#lastChangeAt
  }

  push(event: ScreenChange): void {
    const events = this.#events
    events.push(event)
    this.#lastChangeAt = Math.max(this.#lastChangeAt ?? event.at, event.at)
    while (events.length > LOG_KEEP_MAX || events[0]!.at < event.at - LOG_KEEP_MS)
      this.#from = Math.max(this.#from, events.shift()!.at)
  }

  /** The oldest match. */
  changedSince(since: number, region?: Frame | null): ScreenChange | null {
    return this.#matches(since, region)[0] ?? null
  }

  /** What changed in the region after the time; null when the log does not reach back that far. */
  rectsSince(after: number, region: Frame): DirtyRect[] | null {
    if (!(after >= this.#from)) return null
    const whole: DirtyRect = [region.x, region.y, region.w, region.h]
    return this.#matches(after, region).flatMap(({ at, dirty }) =>
      at === after ? [] : dirty.length > 0 ? dirty : [whole],
    )
  }

  #matches(since: number, region?: Frame | null): ScreenChange[] {
    return this.#events.flatMap((event) => eventMatches(event, since, region) ?? [])
  }
}
