import type { ClockAlignment, ClockProbe, ClockReply } from '../shared/ipc/diagnostics.ts'

export const CLOCK_ALIGN_DEFAULTS = {
  /** Pings in one run. */
  samples: 8,
  /** A run is good when its uncertainty is at most this. */
  targetMs: 2,
  retryMs: 2000,
  /** Consecutive retries before the aligner returns to its normal interval. */
  maxRetries: 5,
  everyMs: 60_000,
}

interface ClockDeps {
  ping(probe: ClockProbe): Promise<ClockReply | undefined>
  /** Milliseconds since the epoch, with fractions. */
  perfNow(): number
  /** The same in whole milliseconds, as the page stamps its spans. */
  wallNow(): number
}

interface ClockAlignerDeps<Timer> extends ClockDeps {
  report(alignment: ClockAlignment): Promise<unknown>
  setTimer(run: () => void, ms: number): Timer
  clearTimer(timer: Timer): void
  whenIdle(run: () => void): void
}

export interface ClockAligner {
  start(): void
  /** Measures at the next idle moment. */
  alignNow(): void
  stop(): void
  /** The last alignment reported. */
  last(): ClockAlignment | undefined
}

interface ClockMeasurement {
  best?: ClockAlignment
  /** False when the main process said that it is not tracing. */
  tracing: boolean
}

/** Pings the main process's clock repeatedly and uses the fastest reply, which has the least uncertainty. */
export async function measureClockOffset(deps: ClockDeps, samples: number): Promise<ClockMeasurement> {
  let best: ClockAlignment | undefined
  let answered = 0
  const result = (tracing: boolean): ClockMeasurement => ({
    best: best && { ...best, samples: answered },
    tracing,
  })
  for (let n = 0; n < samples; n += 1) {
    const t0 = deps.perfNow()
    let reply: ClockReply | undefined
    try {
      reply = await deps.ping({ t0 })
    } catch {
      continue
    }
    const t1 = deps.perfNow()
    // Adds half a millisecond, because the wall clock is truncated to whole ones.
    const skew = deps.wallNow() - deps.perfNow() + 0.5
    if (reply?.enabled === false) return result(false)
    const mainMs = reply?.mainMs
    if (typeof mainMs !== 'number' || !Number.isFinite(mainMs)) continue
    answered += 1
    const rttMs = Math.max(0, t1 - t0)
    if (best && rttMs >= best.rttMs) continue
    best = {
      offsetMs: mainMs - ((t0 + t1) / 2 + skew),
      uncertaintyMs: rttMs / 2 + 0.5,
      rttMs,
      samples: answered,
    }
  }
  return result(true)
}

export function createClockAligner<Timer>(
  deps: ClockAlignerDeps<Timer>,
  options: Partial<typeof CLOCK_ALIGN_DEFAULTS> = {},
): ClockAligner {
  const { samples, targetMs, retryMs, maxRetries, everyMs } = { ...CLOCK_ALIGN_DEFAULTS, ...options }
  let started = false
  let stopped = false
  let running = false
  let queued = false
  let retries = 0
  let timer: Timer | undefined
  let last: ClockAlignment | undefined

  function runWhenIdle(): void {
    if (stopped || queued) return
    queued = true
    deps.whenIdle(() => {
      queued = false
      void run()
    })
  }

  async function run(): Promise<void> {
    if (stopped || running) return
    running = true
    const { best, tracing } = await measureClockOffset(deps, samples)
    if (!tracing) stop()
    else if (best) {
      last = best
      await deps.report(best).catch(() => undefined)
    }
    running = false
    const good = best !== undefined && best.uncertaintyMs <= targetMs
    if (good || retries >= maxRetries) {
      retries = 0
      schedule(everyMs)
    } else {
      retries += 1
      schedule(retryMs)
    }
  }

  function schedule(ms: number): void {
    if (stopped) return
    if (timer !== undefined) deps.clearTimer(timer)
    timer = deps.setTimer(() => {
      timer = undefined
      runWhenIdle()
    }, ms)
  }

  function start(): void {
    if (started || stopped) return
    started = true
    runWhenIdle()
  }

  function stop(): void {
    stopped = true
    if (timer !== undefined) deps.clearTimer(timer)
    timer = undefined
  }

  return {
    start,
    stop,
    last: () => last,
    alignNow: () => (started ? runWhenIdle() : start()),
  }
}
