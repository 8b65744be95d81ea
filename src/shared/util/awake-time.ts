/** A longer step means that the computer slept or stood still. */
const STEP_MAX_MS = 1500

/**
 * Returns a function that tells how many milliseconds have passed, for a loop that looks again and again until its time is
 * up. What the computer slept counts as one step at most, because nothing else went on meanwhile either.
 */
export function awakeTime(now: () => number = Date.now): () => number {
  let countedUntil = now()
  let awakeMs = 0
  return () => {
    const at = now()
    awakeMs += Math.min(Math.max(0, at - countedUntil), STEP_MAX_MS)
    countedUntil = at
    return awakeMs
  }
}
