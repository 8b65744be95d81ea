const SHORTEST_GAP_MS = 40
const LONGEST_GAP_MS = 1000

/**
 * Calls `look` again and again: soon after something has happened, and ever more rarely while it returns that nothing
 * has changed. The pause after a look is at least `rest` times as long, because it takes the apps' time too.
 */
export function startLooks(look: () => Promise<boolean>, rest: number) {
  let gapMs = SHORTEST_GAP_MS
  let tookMs = 0
  let endedAt = 0
  let isWanted = false
  /** The next look; undefined during one. */
  let timer: NodeJS.Timeout | undefined

  async function run(): Promise<void> {
    clearTimeout(timer)
    timer = undefined
    isWanted = false
    const started = performance.now()
    const hasChanged = await look()
    endedAt = performance.now()
    tookMs = endedAt - started
    if (hasChanged) gapMs = SHORTEST_GAP_MS
    plan()
    gapMs = Math.min(2 * gapMs, LONGEST_GAP_MS)
  }

  function plan(): void {
    clearTimeout(timer)
    const pauseMs = isWanted ? 0 : Math.max(gapMs, rest * tookMs)
    timer = setTimeout(run, Math.max(0, endedAt + pauseMs - performance.now()))
  }

  void run()
  return {
    /** Whether a look has been asked for since the present one began. */
    isWanted: () => isWanted,
    lookNow(): void {
      isWanted = true
      if (timer) plan()
    },
    /** For what may happen many times a second. */
    lookSoon(): void {
      gapMs = SHORTEST_GAP_MS
      if (timer) plan()
    },
  }
}
