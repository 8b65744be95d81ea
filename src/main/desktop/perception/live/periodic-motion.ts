/*
 * Sorts the changed rectangles of a frame into periodic motion, such as a blinking caret, and real
 * change. Every small rectangle gets a spot keyed by its position and size, which gathers timing
 * and pixel hashes from one call of evaluate to the next. Calls should therefore come in order of
 * time, and reset forgets all spots.
 */
import { type Frame, grown, liesInside, validFrame } from '../../../../shared/desktop/frame.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { rectKey } from '../geometry.ts'

const PERIOD_MIN_MS = 180
const PERIOD_MAX_MS = 1100
const FAST_GAP_MS = 80
const ONE_FRAME_MS = 16

export interface MotionRect extends Frame {
  /** A hash of the rectangle's pixels. */
  hash?: string | number
}

interface Spot {
  firstAt: number
  lastAt: number
  hashes: Set<string | number>
  periodicIntervals: number
  /**
   * Never counted down, so a single fast repeat rules out the slow cadence for as long as this
   * spot lives.
   */
  fastHits: number
  confirmed: boolean
}

const isSmallBoundedRect = ({ w, h }: Frame) => w <= 48 && h <= 64
/**
 * A 2 by 18 rectangle qualifies; 6 by 10 does not, as its height is below twice its width.
 */
const isCaretShapedRect = ({ w, h }: Frame) => w <= 8 && h >= 8 && h >= 2 * w
const rectInsideFocus = (rect: Frame, focus: Frame) => liesInside(rect, grown(focus, 4))

const newSpot = (at: number, hash: MotionRect['hash']): Spot => ({
  firstAt: at,
  lastAt: at,
  hashes: new Set(hash === undefined ? [] : [hash]),
  periodicIntervals: 0,
  fastHits: 0,
  confirmed: false,
})

/** Tells a blinking caret and other small periodic changes from real change. */
export function createPeriodicMotionTracker({ caretConfirmMs = 120, maxSpots = 64, staleMs = 1500 } = {}) {
  const confirmMs = clamp(caretConfirmMs, 40, 400)
  const capacity = clamp(maxSpots, 8, 256)
  const spots = new Map<string, Spot>()
  const isStale = (spot: Spot, at: number) => at - spot.lastAt > Math.max(500, staleMs)

  // Stale spots go first, then those created earliest, until one place is free.
  function makeRoom(at: number): void {
    for (const [key, spot] of spots) if (isStale(spot, at)) spots.delete(key)
    for (const key of spots.keys()) if (spots.size >= capacity) spots.delete(key)
  }

  function isPeriodic(rect: MotionRect, at: number, focus?: Frame | null): boolean {
    const { x, y, w, h, hash } = rect
    const key = rectKey([x, y, w, h])
    const spot = spots.get(key)
    // A first sighting is never periodic, nor is one after a long pause.
    if (!spot || isStale(spot, at)) {
      makeRoom(at)
      spots.set(key, newSpot(at, hash))
      return false
    }

    const gap = Math.max(0, at - spot.lastAt)
    // Must be read before the hash is added, or every image would seem familiar.
    const seenBefore = hash !== undefined && spot.hashes.has(hash)
    spot.lastAt = at
    if (hash !== undefined) spot.hashes.add(hash)
    if (gap >= PERIOD_MIN_MS && gap <= PERIOD_MAX_MS) spot.periodicIntervals++
    else if (gap < FAST_GAP_MS) spot.fastHits++
    // A caret alternates between two images; a third one is real change.
    if (spot.hashes.size > 2) {
      spots.set(key, newSpot(at, hash))
      return false
    }

    const age = at - spot.firstAt
    // Images A at 0 ms, B at 500 and A at 1000: the third sighting is the first to count. Repeats
    // less than 16 ms apart need an already confirmed spot.
    const oscillates = seenBefore && (gap >= ONE_FRAME_MS || spot.confirmed)
    // Without hashes, timing decides: sightings at 0 and 500 ms are enough.
    const slowCadence =
      hash === undefined && spot.periodicIntervals > 0 && spot.fastHits === 0 && age >= PERIOD_MIN_MS
    // A caret shape within the focus needs no repeated image, just 120 ms of age by default.
    const caretInFocus =
      !!focus && isCaretShapedRect(rect) && rectInsideFocus(rect, focus) && age >= confirmMs
    const periodic = oscillates || slowCadence || caretInFocus
    spot.confirmed ||= periodic
    return periodic
  }

  return {
    evaluate(rects: readonly MotionRect[], at: number, focus?: Frame | null) {
      const masked: MotionRect[] = []
      const unmasked: MotionRect[] = []
      // Invalid rectangles land in neither list, and an unusable time empties both.
      for (const rect of Number.isFinite(at) ? rects.filter(validFrame) : []) {
        if (isSmallBoundedRect(rect) && isPeriodic(rect, at, focus)) masked.push(rect)
        else unmasked.push(rect)
      }
      // A frame without any rectangles is not all masked.
      return { masked, unmasked, allMasked: masked.length > 0 && unmasked.length === 0 }
    },
    reset: () => spots.clear(),
    spotCount: () => spots.size,
  }
}
