import type { Power } from '../../platform/power.ts'

/** A timer may fire this much early. Such a tick must not be followed by another one right away. */
const EARLY_MS = 2
/** How long a change of the interval may go unnoticed. */
const LOOK_MS = 1000
/** Somebody who only reads for a while still finds all lists up to date. */
const AWAY_AFTER_SECONDS = 180

export type IdleTime = Pick<Power, 'idleSeconds'>

/** Whether nobody has used the computer for a while. */
export const isAway = (power: IdleTime): boolean => power.idleSeconds() >= AWAY_AFTER_SECONDS

/** An interval for `createPoll` that is longer while the user is away. */
export const slowerWhileAway =
  (power: IdleTime, intervalMs: number, awayMs = LOOK_MS) =>
  (): number =>
    isAway(power) ? awayMs : intervalMs

/**
 * A repeating timer that doesn't keep the process alive, and that goes on when a step throws. Ticks fall on
 * multiples of the interval, so that polls with related intervals wake the process together. When the interval is a
 * function, a shorter one applies within a second, such as when the user comes back.
 */
export function createPoll(intervalMs: number | (() => number), step: () => void) {
  let timer: NodeJS.Timeout | undefined
  let steppedAt = 0

  function schedule(): void {
    const interval = typeof intervalMs === 'number' ? intervalMs : Math.min(intervalMs(), LOOK_MS)
    timer = setTimeout(tick, interval + EARLY_MS - ((Date.now() + EARLY_MS) % interval)).unref()
  }

  function isDue(): boolean {
    const interval = typeof intervalMs === 'number' ? 0 : intervalMs()
    // The distance, because the clock may have been set back.
    return interval <= LOOK_MS || Math.abs(Date.now() - steppedAt) > interval - LOOK_MS / 2
  }

  function tick(): void {
    const mine = timer
    try {
      if (isDue()) {
        steppedAt = Date.now()
        step()
      }
    } catch {
      // A display or a window can disappear between two reads. The next tick reads them again.
    }
    // The step may have stopped or restarted this poll.
    if (timer === mine) schedule()
  }

  return {
    get running() {
      return timer !== undefined
    },
    /** The first step follows after one interval. */
    start(): void {
      if (timer) return
      steppedAt = Date.now()
      schedule()
    },
    stop(): void {
      clearTimeout(timer)
      timer = undefined
    },
  }
}
