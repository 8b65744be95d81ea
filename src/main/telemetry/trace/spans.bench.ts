/*
 * Measures what tracing costs: first the time per span in memory, then the main thread's time to
 * write an ask's file. Both halves trace the same synthetic ask many times and report a low
 * percentile against a limit.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { performance } from 'node:perf_hooks'
import type { Figure } from '../../../../scripts/figure.ts'
import { flushTrace } from './files.ts'
import { run, span } from './spans.ts'
import { startTracing } from './state.ts'
import { getTrace } from './store.ts'

const SPANS_PER_ASK = 500
const ROUNDS = 400
const WARM_UP_ROUNDS = 50

/** Returns a round's time on an idle machine, estimated from the fastest tenth. */
function undisturbed(times: number[]): number {
  // Drops the first 50 rounds, then sorts the other 350 and takes index 35. `slice` copies, so the
  // caller's array keeps its order.
  const counted = times.slice(WARM_UP_ROUNDS).sort((a, b) => a - b)
  return counted[Math.floor(counted.length / 10)]!
}

/** An ask that looks at the screen, clicks and thinks, over and over. */
function traceAsk(askId: string): void {
  run({ askId, spanId: 'page' }, () => {
    // Each pass makes two spans, one inside the other, so 250 passes give 500.
    for (let n = 0; n < SPANS_PER_ASK; n += 2) {
      span('perception.observe', { pixelsRequested: true }, () => span('perception.ax', undefined, () => n), {
        endArgs: (rows) => ({ rows, partial: false, pixelSource: 'helper' }),
      })
    }
  })
}

export default async function measureSpans(): Promise<Figure[]> {
  const spanTimes: number[] = []
  startTracing({})
  for (let round = 0; round < ROUNDS; round++) {
    const start = performance.now()
    traceAsk(`ask-${round}`)
    // Milliseconds become microseconds per span: a round of 1 ms gives 2 µs.
    spanTimes.push(((performance.now() - start) * 1000) / SPANS_PER_ASK)
  }

  const logs = mkdtempSync(join(tmpdir(), 'jarn-traces-'))
  const fileTimes: number[] = []
  try {
    // The ids repeat those of the first half, so a new session is needed for them to name empty
    // traces.
    startTracing({ logs })
    for (let round = 0; round < ROUNDS; round++) {
      traceAsk(`ask-${round}`)
      const trace = getTrace(`ask-${round}`)!
      const before = performance.eventLoopUtilization()
      await flushTrace(trace)
      // Counts only the time the event loop was active since `before`, so waiting for the disk is
      // left out.
      fileTimes.push(performance.eventLoopUtilization(before).active)
    }
  } finally {
    // Leaves the session that writes to the folder, and clears its timers, before the folder is
    // deleted.
    startTracing({})
    rmSync(logs, { recursive: true, force: true })
  }
  return [
    { name: 'A span without a file', value: undisturbed(spanTimes), unit: 'µs', limit: 2 },
    {
      name: `The file of an ask with ${SPANS_PER_ASK} spans, on the main thread`,
      value: undisturbed(fileTimes),
      unit: 'ms',
      limit: 1,
    },
  ]
}
