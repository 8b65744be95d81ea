import { untilAborted } from '../../../../shared/util/until-aborted.ts'

/** What a wait resolves to when a stop ends it. */
export const ABORTED = Symbol('aborted')

export interface Stops {
  /** No new work starts. Raised by every hard stop as well. */
  readonly soft: AbortSignal
  /** Everything in flight is given up, and nothing more is said. */
  readonly hard: AbortSignal
  raiseSoft(): void
  raiseHard(): void
}

export function createStops(hostSignal: AbortSignal): Stops {
  const soft = new AbortController()
  const hard = new AbortController()
  const raiseHard = () => {
    hard.abort()
    soft.abort()
  }
  if (hostSignal.aborted) raiseHard()
  else hostSignal.addEventListener('abort', raiseHard, { once: true, signal: hard.signal })
  return { soft: soft.signal, hard: hard.signal, raiseSoft: () => soft.abort(), raiseHard }
}

/** Settles as the work does, or resolves to `ABORTED` as soon as the signal aborts. */
export function unlessAborted<T>(work: Promise<T>, signal: AbortSignal): Promise<T | typeof ABORTED> {
  return untilAborted(work, signal).catch((error) => {
    if (signal.aborted) return ABORTED
    throw error
  })
}
