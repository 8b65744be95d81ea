/** A repeating timer that doesn't keep the process alive, and that goes on when a step throws. */
export function createPoll(intervalMs: number, step: () => void) {
  let timer: NodeJS.Timeout | undefined

  function tick(): void {
    try {
      step()
    } catch {
      // A display or a window can disappear between two reads. The next tick reads them again.
    }
  }

  return {
    get running() {
      return timer !== undefined
    },
    start(): void {
      timer ??= setInterval(tick, intervalMs).unref()
    },
    stop(): void {
      clearInterval(timer)
      timer = undefined
    },
  }
}
