/** A timer may fire this much early. Such a tick must not be followed by another one right away. */
const EARLY_MS = 2

/**
 * A repeating timer that doesn't keep the process alive, and that goes on when a step throws. Ticks fall on
 * multiples of the interval, so that polls with related intervals wake the process together.
 */
export function createPoll(intervalMs: number | (() => number), step: () => void) {
  let timer: NodeJS.Timeout | undefined

  function schedule(): void {
    const interval = typeof intervalMs === 'number' ? intervalMs : intervalMs()
    timer = setTimeout(tick, interval + EARLY_MS - ((Date.now() + EARLY_MS) % interval)).unref()
  }

  function tick(): void {
    const mine = timer
    try {
      step()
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
    start(): void {
      if (!timer) schedule()
    },
    stop(): void {
      clearTimeout(timer)
      timer = undefined
    },
  }
}
