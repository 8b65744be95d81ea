import { localThumbDiff, type Thumb, thumbDiff } from '../screen.ts'

const COACH_BIG_CHANGE = 10
const COACH_CHANGE_THRESHOLD = 3
const COACH_CHANGE_THRESHOLD_HOT = 1.2
const COACH_CHANGE_THRESHOLD_SETTLED = 0.8
/** An opened menu exceeds it, a line of typed text does not. */
const LOCAL_CHANGE_THRESHOLD = 3
const COACH_CHANGE_STREAK = 2
const COACH_SETTLED_STREAK = 2
const COACH_MOTION_EPS = 0.4
const COACH_MOTION_RECENT_MS = 6000

interface Reading {
  /** The screen differs from the last poll. */
  isMoving: boolean
  /**
   * "big" is progress by itself; the others are progress only when the learner is known to have acted. "local" is a
   * change of a small area, which several lines of typed text reach too.
   */
  change: 'none' | 'local' | 'some' | 'big'
}

/** Compares the polled thumbnails with each other, and with the screen as it was before the step. */
export class ChangeWatch {
  readonly #baseline: Thumb | null
  #previous: Thumb | null = null
  #movedAt = Number.NEGATIVE_INFINITY
  #changeStreak = 0
  #settledStreak = 0
  #localStreak = 0

  constructor(baseline: Thumb | null) {
    this.#baseline = baseline
  }

  /** `isHot` means that the learner was just at the target, so a smaller and shorter change counts. */
  read(thumb: Thumb | null, isHot: boolean): Reading {
    const isMoving = !!thumb && !!this.#previous && thumbDiff(thumb, this.#previous) > COACH_MOTION_EPS
    if (isMoving) this.#movedAt = Date.now()
    this.#previous = thumb ?? this.#previous

    const diff = this.#diffOf(thumb)
    const isChanged = diff > (isHot ? COACH_CHANGE_THRESHOLD_HOT : COACH_CHANGE_THRESHOLD)
    // A move to a screen that looks much like the last one.
    const hasSettledElsewhere =
      !isChanged &&
      !isMoving &&
      Date.now() - this.#movedAt < COACH_MOTION_RECENT_MS &&
      diff > COACH_CHANGE_THRESHOLD_SETTLED
    this.#changeStreak = isChanged ? this.#changeStreak + 1 : 0
    this.#settledStreak = hasSettledElsewhere ? this.#settledStreak + 1 : 0

    const isLocal = this.#diffOf(thumb, localThumbDiff) > LOCAL_CHANGE_THRESHOLD
    this.#localStreak = isLocal && !isMoving ? this.#localStreak + 1 : 0

    if (!isMoving && this.#changeStreak >= COACH_CHANGE_STREAK && diff > COACH_BIG_CHANGE)
      return { isMoving, change: 'big' }
    const isLasting =
      this.#changeStreak >= (isHot ? 1 : COACH_CHANGE_STREAK) || this.#settledStreak >= COACH_SETTLED_STREAK
    if (isLasting) return { isMoving, change: 'some' }
    return { isMoving, change: this.#localStreak >= COACH_CHANGE_STREAK ? 'local' : 'none' }
  }

  differsAtAll(thumb: Thumb | null): boolean {
    return this.#diffOf(thumb) > COACH_CHANGE_THRESHOLD_SETTLED
  }

  #diffOf(thumb: Thumb | null, diffOf = thumbDiff): number {
    return thumb && this.#baseline ? diffOf(thumb, this.#baseline) : 0
  }
}
