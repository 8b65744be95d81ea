import type { Release } from '../../kit/kernel/events.ts'
import { perDocument } from '../../kit/kernel/per-document.ts'
import { ramp } from '../../motion/ramp.ts'
import { getGlassEngine } from '../engine/engine.ts'
import { GATHER } from './gather.ts'
import { leanPage } from './lean-page.ts'

const IN_MS = 360
const RELEASE_MS = 220
const RIPPLE_MS = 1100

/** How the page stands some time after the start of a gather that began at `from`, or nothing once it is flat again. */
export function gatherAt(ms: number, from = 0) {
  const since = ms - IN_MS
  if (since < 0) {
    const share = ms / IN_MS
    return { gather: from + (1 - from) * ramp(0, 1, share) * share, along: 0, ripple: 0 }
  }
  const left = 1 - since / RIPPLE_MS
  if (left <= 0) return
  return {
    gather: Math.max(0, 1 - since / RELEASE_MS) ** 2,
    along: GATHER.peek + (1 - GATHER.peek) * (1 - left ** 2.4),
    ripple: left ** 1.2 * ramp(0, 140, since) * ramp(0, 120, since),
  }
}

const pages = perDocument(() => ({ gather: 0, end: undefined as Release | undefined }))

/**
 * Draws the page in towards a point of the window, where something is about to appear, and lets go with a ripple. `keep`
 * stays live. Returns how to end it early, or nothing where the page can't lean.
 */
export function gatherPage(point: { x: number; y: number }, keep?: Element): Release | undefined {
  const lean = leanPage(point, { keep })
  if (!lean) return
  const page = pages()
  // A new gather goes on from where the page stands.
  const from = page.gather
  page.end?.()
  let start: number | undefined
  const stop = getGlassEngine()!.drive(() => {
    // The first picture of the page may take longer than a frame.
    start ??= performance.now()
    const now = gatherAt(performance.now() - start, from)
    page.gather = now?.gather ?? 0
    if (now) {
      lean.lean(now.gather)
      lean.ripple(now.along, now.ripple)
    } else lean.end()
    return now !== undefined
  })
  page.end = () => {
    stop()
    lean.end()
    page.gather = 0
  }
  return page.end
}
