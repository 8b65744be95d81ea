import { settledWithin } from '../../../shared/util/settled-within.ts'

/** A program that has printed nothing for this long hangs. No other clock ends one. */
export const SILENT_MS = 20 * 60_000
/** A longer gap between two looks is a sleep of the computer, in which the program slept too. */
const GAP_MAX_MS = 60_000
const LOOK_MS = 10_000

/** Returns a function that takes how much a program has printed, and tells how long it has been silent. */
export function createSilence(): (printed: number) => number {
  let seen = -1
  let silentMs = 0
  let lookedAt = performance.now()
  return (printed) => {
    const now = performance.now()
    silentMs = printed === seen ? silentMs + Math.min(now - lookedAt, GAP_MAX_MS) : 0
    seen = printed
    lookedAt = now
    return silentMs
  }
}

/** Resolves when the program has ended, or has been silent for too long. */
export async function endOrSilence(ended: Promise<void>, printed: () => number): Promise<void> {
  const silence = createSilence()
  let hasEnded = false
  const end = ended.then(() => {
    hasEnded = true
  })
  while (!hasEnded && silence(printed()) < SILENT_MS) await settledWithin(end, LOOK_MS, undefined)
}
